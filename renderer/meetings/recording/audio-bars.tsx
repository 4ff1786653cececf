import { useEffect, useRef } from 'react';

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

/** A level meter that moves like a voice. */
export function AudioBars({
  audioLevel,
  color,
  barCount = 5,
  height = 20,
  barWidth = 3,
  gap = 2,
}: Props) {
  const svg = useRef<SVGSVGElement>(null);
  const level = useRef(audioLevel);
  useEffect(() => {
    level.current = audioLevel;
  }, [audioLevel]);

  useEffect(() => {
    const element = svg.current;
    if (!element || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const bars = Array.from({ length: barCount }, () => ({ size: FLOOR, velocity: 0 }));
    let frame = 0;
    const draw = () => {
      const loudness = Math.min(1, 1.8 * level.current);
      for (const [index, bar] of bars.entries()) {
        const wanted = loudness * weightOf(index) + (Math.random() - 0.5) * 0.15;
        bar.velocity = (bar.velocity + (limit(wanted) - bar.size) * STIFFNESS) * DAMPING;
        bar.size = limit(bar.size + bar.velocity);
        const rectangle = element.children[index];
        rectangle?.setAttribute('y', String((height * (1 - bar.size)) / 2));
        rectangle?.setAttribute('height', String(height * bar.size));
      }
      frame = requestAnimationFrame(draw);
    };
    // Nobody sees it behind another panel.
    const observer = new IntersectionObserver(([entry]) => {
      cancelAnimationFrame(frame);
      if (entry?.isIntersecting) draw();
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [barCount, height]);

  return (
    <svg
      ref={svg}
      width={barCount * (barWidth + gap) - gap}
      height={height}
      fill={color}
      aria-hidden
    >
      {Array.from({ length: barCount }, (_, index) => {
        const size = height * weightOf(index) * 0.5;
        return (
          <rect
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
            key={index}
            x={index * (barWidth + gap)}
            y={(height - size) / 2}
            width={barWidth}
            height={size}
            rx={barWidth / 2}
          />
        );
      })}
    </svg>
  );
}

const weightOf = (index: number) => BAR_WEIGHTS[index % BAR_WEIGHTS.length]!;
const limit = (size: number) => Math.min(1, Math.max(FLOOR, size));
