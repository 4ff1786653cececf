export type Sound = 'send' | 'receive';

let context: AudioContext | undefined;

/** A short tone. Where none can be made, there is silence. */
export function playSound(kind: Sound): void {
  try {
    context ??= new AudioContext();
    const now = context.currentTime;
    const oscillator = context.createOscillator();
    const { frequency } = oscillator;
    const volume = context.createGain();
    const length = kind === 'send' ? 0.15 : 0.12;
    if (kind === 'send') {
      frequency.setValueAtTime(300, now);
      frequency.exponentialRampToValueAtTime(600, now + 0.1);
    } else {
      frequency.setValueAtTime(500, now);
      frequency.setValueAtTime(400, now + 0.08);
    }
    volume.gain.setValueAtTime(kind === 'send' ? 0.03 : 0.02, now);
    volume.gain.exponentialRampToValueAtTime(0.001, now + length);
    oscillator.connect(volume).connect(context.destination);
    oscillator.start(now);
    oscillator.stop(now + length);
  } catch {
    // No audio here.
  }
}
