import { useEffect, useRef } from 'react';
import styles from './audio-bars.module.css';

interface Props {
  /** From 0 to 1. */
  audioLevel: number;
  color: string;
  barCount?: number;
  /** Sizes are in pixels. */
  height?: number;
  barWidth?: number;
  gap?: number;
}

/** Relative heights: the middle of a voice is the loudest. */
const BAR_WEIGHTS = [0.7, 0.9, 1, 0.95, 0.75];
const FLOOR = 0.05;
const STIFFNESS = 0.35;
const DAMPING = 0.6;

/** Sixty drawings a second would cost a busy machine as much as the call. */
const TICK_MS = 50;
/** The spring moves as it would with each frame of a screen. */
const STEPS = 3;

/** A level meter that moves like a voice. */
export function AudioBars({
  audioLevel,
  color,
  barCount = 5,
  height = 20,
  barWidth = 3,
  gap = 2,
}: Props) {
  const meter = useRef<HTMLSpanElement>(null);
  const level = useRef(audioLevel);
  useEffect(() => {
    level.current = audioLevel;
  }, [audioLevel]);

  useEffect(() => {
    const element = meter.current;
    if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const bars = Array.from({ length: barCount }, () => ({ size: FLOOR, velocity: 0 }));
    const draw = () => {
      const loudness = Math.min(1, 1.8 * level.current);
      for (const [index, bar] of bars.entries()) {
        for (let step = 0; step < STEPS; step++) {
          const wanted = loudness * weightOf(index) + (Math.random() - 0.5) * 0.15;
          bar.velocity = (bar.velocity + (limit(wanted) - bar.size) * STIFFNESS) * DAMPING;
          bar.size = limit(bar.size + bar.velocity);
        }
        const { style } = element.children[index] as HTMLElement;
        style.transform = `scaleY(${bar.size})`;
      }
    };
    let timer: ReturnType<typeof setInterval> | undefined;
    // Nobody sees it behind another panel.
    const observer = new IntersectionObserver(([entry]) => {
      clearInterval(timer);
      if (entry?.isIntersecting) timer = setInterval(draw, TICK_MS);
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      clearInterval(timer);
    };
  }, [barCount]);

  return (
    <span ref={meter} className={styles.meter} style={{ height, gap, color }} aria-hidden>
      {Array.from({ length: barCount }, (_, index) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={index}
          style={{ width: barWidth, transform: `scaleY(${weightOf(index) * 0.5})` }}
        />
      ))}
    </span>
  );
}

const weightOf = (index: number) => BAR_WEIGHTS[index % BAR_WEIGHTS.length]!;
const limit = (size: number) => Math.min(1, Math.max(FLOOR, size));
