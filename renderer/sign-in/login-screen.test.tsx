// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthStateChange } from '../../bridge/sign-in';
import { fakeBridge, fakeEvent, mount, typeInto } from '../app/page-fixture';
import { LoginScreen } from '.';

const ada = { id: 'u1', email: 'ada@example.com' };
/**
 * The bridge gets these same functions, so a test can set an answer after the page is mounted, as
 * long as it does so before the press that needs it.
 */
const auth = {
  login: vi.fn(),
  signup: vi.fn(),
  verifyOtp: vi.fn(),
  resendOtp: vi.fn(),
  loginWithGoogle: vi.fn(),
  cancelGoogleLogin: vi.fn(),
};
const onLoginSuccess = vi.fn();
/**
 * Lets a test play the main process: what it sends reaches those that subscribed through
 * `onAuthStateChange`.
 */
const signedIn = fakeEvent<AuthStateChange>();
let page: HTMLElement;

beforeEach(async () => {
  // Comes before the mount, so that timers started by the page are fake from the beginning.
  vi.useFakeTimers();
  vi.resetAllMocks();
  fakeBridge({
    auth: { ...auth, onAuthStateChange: signedIn.subscribe },
    getWebUrl: async () => 'https://app.example',
  });
  page = mount(<LoginScreen onLoginSuccess={onLoginSuccess} />).container;
  // Lets whatever the mount has set going settle before the test starts.
  await pass();
  // Vitest runs a function returned from `beforeEach` as the clean-up after the test.
  return () => vi.useRealTimers();
});

/**
 * Even with 0 milliseconds this lets settled promises run their callbacks, and `act` applies the
 * state changes that follow.
 */
const pass = (milliseconds = 0) => act(() => vi.advanceTimersByTimeAsync(milliseconds));

/**
 * Matches the beginning of the placeholder, with case: "Create password" finds "Create password
 * (8+ characters)". "Password" finds a field only in the login form.
 */
function field(placeholder: string) {
  return page.querySelector<HTMLInputElement>(`[placeholder^="${placeholder}"]`)!;
}

function type(placeholder: string, text: string) {
  const input = field(placeholder);
  typeInto(input, text);
}

/**
 * The first button whose text begins this way, so "Resend code" is also found while it reads
 * "Resend code (60s)".
 */
function button(text: string) {
  return [...page.querySelectorAll('button')].find((each) => each.textContent?.startsWith(text))!;
}

/**
 * Waits after the click, so an answer that is already mocked has been handled when this returns.
 */
async function press(text: string) {
  act(() => button(text).click());
  await pass();
}

/**
 * Undefined when no alert is on the page, which is how a test tells that there is no error.
 */
const error = () => page.querySelector('[role=alert]')?.textContent;

/**
 * Fills in the form without sending it, so a test can still add names. It has to start in login
 * mode, the one that offers "Sign up free".
 */
async function signUp(password = 'long enough') {
  await press('Sign up free');
  type('Work email', ada.email);
  type('Create password', password);
}

async function reachCodeView() {
  auth.signup.mockResolvedValue({ success: true, needsConfirmation: true });
  await signUp();
  await press('Create account');
}

// Seven characters, one below the minimum that holds for new accounts only.
test('a short password is sent to sign in with', async () => {
  auth.login.mockResolvedValue({ success: true, user: ada });
  type('Work email', ada.email);
  type('Password', '1234567');
  await press('Sign in with email');
  expect(auth.login).toHaveBeenCalledWith(ada.email, '1234567');
  expect(onLoginSuccess).toHaveBeenCalledWith(ada);
});

test('a short password is refused for a new account', async () => {
  await signUp('1234567');
  await press('Create account');
  expect(error()).toBe('Password must be at least 8 characters');
  expect(auth.signup).not.toHaveBeenCalled();
});

test.each([
  [['', ''], undefined],
  [['', 'Lovelace'], 'Lovelace'],
  [['Ada', 'Lovelace'], 'Ada Lovelace'],
])('the names %j are sent as %j', async ([first, last], name) => {
  auth.signup.mockResolvedValue({ success: true, user: ada });
  await signUp();
  type('First name', first!);
  type('Last name', last!);
  await press('Create account');
  expect(auth.signup).toHaveBeenCalledWith(ada.email, 'long enough', name);
});

// The three ways to fail: with a text, with an empty text that gives way to the label, and with a
// rejected promise that the task catches.
test.each([
  [async () => ({ success: false, error: 'Wrong password' }), 'Wrong password'],
  [async () => ({ success: false, error: '' }), 'Login failed'],
  [() => Promise.reject(new Error('No answer')), 'No answer'],
])('a failed sign-in is told and can be tried again (%#)', async (answer, text) => {
  auth.login.mockImplementation(answer);
  type('Work email', ada.email);
  type('Password', 'secret');
  await press('Sign in with email');
  expect(error()).toBe(text);
  expect(button('Sign in with email').disabled).toBe(false);
});

// The answer carries an error as well, but the need for confirmation wins and the code view opens.
test('whoever signs in before the code was entered can enter it', async () => {
  const error = 'Please verify your email address before signing in.';
  auth.login.mockResolvedValue({ success: false, error, needsConfirmation: true });
  type('Work email', ada.email);
  type('Password', 'secret');
  await press('Sign in with email');
  expect(page.textContent).toContain(`We sent a 6-digit code to ${ada.email}`);
});

test('fields keep the focus and their text while a sign-in is on its way', async () => {
  // Never settles, which keeps the form busy to the end of the test.
  auth.login.mockReturnValue(new Promise(() => {}));
  type('Work email', ada.email);
  type('Password', 'secret');
  field('Password').focus();
  await press('Sign in with email');
  expect(document.activeElement).toBe(field('Password'));
  expect([field('Password').disabled, field('Password').readOnly]).toEqual([false, true]);
});

test('the code takes six digits of whatever is typed', async () => {
  // Answers the first try only; the second one falls through to the success set next.
  auth.verifyOtp.mockResolvedValueOnce({ success: false, error: 'Wrong code' });
  auth.verifyOtp.mockResolvedValue({ success: true, user: ada });
  await reachCodeView();
  // Holds five digits, 12345, so the button stays disabled.
  type('000000', '12-3 a45');
  expect(button('Verify').disabled).toBe(true);
  type('000000', '12-3 a45678');
  expect(field('000000').value).toBe('123456');
  await press('Verify');
  expect(field('000000').selectionEnd).toBe(6);
  await press('Verify');
  expect(auth.verifyOtp).toHaveBeenCalledWith(ada.email, '123456');
  expect(onLoginSuccess).toHaveBeenCalledWith(ada);
});

test('a new code can be asked for once a minute, also after going back', async () => {
  auth.resendOtp.mockResolvedValue({ success: true });
  await reachCodeView();
  await press('Resend code');
  expect(page.textContent).toContain('New code sent!');
  expect(button('Resend code').textContent).toBe('Resend code (60s)');
  expect(button('Resend code').disabled).toBe(true);
  await pass(5000);
  expect(page.textContent).not.toContain('New code sent!');

  await press('Back to sign in');
  // The form was unmounted while the code view was shown, so its entries are gone.
  expect(field('Work email').value).toBe('');
  // With the 5 seconds from before, 59 of the 60 have passed. The wait went on although the code
  // view was closed.
  await pass(54_000);
  await reachCodeView();
  expect(button('Resend code').textContent).toBe('Resend code (1s)');
  await pass(1000);
  expect(button('Resend code').disabled).toBe(false);
});

test('Google sign-in waits for the browser; cancelling it is no error', async () => {
  // Holds the function that settles the latest attempt, so the test decides when Google answers.
  let answer = (_: object) => {};
  auth.loginWithGoogle.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  await press('Continue with Google');
  expect(field('Work email').disabled).toBe(true);
  expect(document.activeElement).toBe(button('Cancel'));
  await press('Cancel');
  expect(document.activeElement).toBe(button('Continue with Google'));
  expect(auth.cancelGoogleLogin).toHaveBeenCalled();
  expect(field('Work email').disabled).toBe(false);

  // Kept before the second press puts another function into `answer`. Settling it later plays a
  // cancelled attempt that answers during the next one: no error may show, and the new attempt
  // must go on waiting.
  const answerCancelled = answer;
  await press('Continue with Google');
  answerCancelled({ success: false, error: 'Sign-in was cancelled or timed out' });
  await pass();
  expect(error()).toBeUndefined();
  expect(button('Opening browser').getAttribute('aria-disabled')).toBe('true');

  // This one belongs to the current attempt, so its error is shown.
  answer({ success: false, error: 'The port is taken' });
  await pass();
  expect(error()).toBe('The port is taken');
});

test('a sign-in that the main process reports counts', () => {
  signedIn.send({ authenticated: true, user: ada });
  expect(onLoginSuccess).toHaveBeenCalledWith(ada);
});
