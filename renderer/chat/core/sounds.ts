export type Sound = 'send' | 'receive';

let context: AudioContext | undefined;
let playing = 0;

/** A short tone. Where none can be made, there is silence. */
export function playSound(kind: Sound): void {
  try {
    context ??= new AudioContext();
    const audio = context;
    void audio.resume();
    const now = audio.currentTime;
    const oscillator = audio.createOscillator();
    const { frequency } = oscillator;
    const volume = audio.createGain();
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
    oscillator.connect(volume).connect(audio.destination);
    oscillator.start(now);
    oscillator.stop(now + length);
    playing += 1;
    oscillator.onended = () => {
      playing -= 1;
      // It would keep a processor and the sound device busy for as long as the page is open.
      if (playing === 0) void audio.suspend();
    };
  } catch {
    // No audio here.
  }
}
