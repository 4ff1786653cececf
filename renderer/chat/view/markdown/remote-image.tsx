import { ImageIcon, ImageOff } from 'lucide-react';
import { useState } from 'react';
import { hostOf } from '../../../app/addresses';
import styles from './markdown.module.css';

/**
 * An image from the web. Asking for it tells its server about the reader, and its address could
 * carry what the agent knows: so it loads only when the reader wants it.
 */
export function RemoteImage({ src, alt }: { src: string; alt: string }) {
  const [state, setState] = useState<'waiting' | 'wanted' | 'failed'>('waiting');
  const host = hostOf(src);
  if (!host) return <span>{alt}</span>;
  if (state === 'wanted') {
    return (
      <img
        className={styles.image}
        src={src}
        alt={alt}
        referrerPolicy="no-referrer"
        onError={() => setState('failed')}
      />
    );
  }
  const Icon = state === 'failed' ? ImageOff : ImageIcon;
  return (
    <button type="button" className={styles.imageButton} onClick={() => setState('wanted')}>
      <Icon size={15} aria-hidden />
      <span className={styles.imageName}>{alt || 'Image'}</span>
      <span className={styles.imageHint}>
        {state === 'failed' ? 'Could not be loaded. Try again' : `Load from ${host}`}
      </span>
    </button>
  );
}
