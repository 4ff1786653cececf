import { useEffect, useState } from 'react';

/** The address that shows a stored file: null when it isn't there, undefined until that is known. */
export function useMediaUrl(hash: string, ext: string): string | null | undefined {
  const [found, setFound] = useState<{ name: string; url: string | null }>();
  const name = hash && ext && `${hash}.${ext}`;
  useEffect(() => {
    if (!name) return;
    let isCurrent = true;
    const note = (url: string | null) => isCurrent && setFound({ name, url });
    window.api.mediaResolve(hash, ext).then(note, () => note(null));
    return () => {
      isCurrent = false;
    };
  }, [name, hash, ext]);
  return found?.name === name ? found?.url : undefined;
}
