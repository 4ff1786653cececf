/**
 * The page the browser comes back to after a Google sign-in. It hands the one-time code, or the
 * error, to the application that serves it and says how it went.
 */
export const callbackPage = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Signing in to Tindral...</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; justify-items: center;
    gap: 20px; background: #1b1917; color: #ece7df; font: 16px/1.5 system-ui, sans-serif; }
  p { margin: 0 24px; text-align: center; }
  .spinner { width: 28px; height: 28px; border: 3px solid #4a4540; border-top-color: #d97757;
    border-radius: 50%; animation: turn 0.9s linear infinite; }
  .done { color: #7bc47f; }
  .failed { color: #ef7d6d; }
  @keyframes turn { to { transform: rotate(1turn); } }
  @media (prefers-reduced-motion: reduce) { .spinner { animation: none; } }
</style>
</head>
<body>
<div class="spinner" id="spinner" aria-hidden="true"></div>
<p id="message" role="status">Completing sign in...</p>
<script>
  const query = new URLSearchParams(location.search);
  const fragment = new URLSearchParams(location.hash.slice(1));
  const read = (name) => query.get(name) || fragment.get(name);
  const code = query.get('code');
  const error = read('error');
  const errorDescription = read('error_description');
  history.replaceState(null, '', location.pathname);

  function show(text, look) {
    document.getElementById('spinner').style.display = 'none';
    const message = document.getElementById('message');
    message.textContent = text;
    message.className = look;
  }
  const post = (result) => fetch('/auth/tokens', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(result),
  });

  if (error) {
    show('Sign in failed: ' + (errorDescription || error), 'failed');
    post({ error, errorDescription }).catch(() => {});
  } else if (code) {
    post({ code }).then((answer) => {
      if (!answer.ok) throw new Error();
      show('Sign in successful! You can close this window.', 'done');
      setTimeout(() => window.close(), 1500);
    }).catch(() => show('Failed to complete sign in. Please try again.', 'failed'));
  } else {
    show('No authentication data received.', 'failed');
  }
</script>
</body>
</html>
`;
