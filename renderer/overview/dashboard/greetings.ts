/** By the hour from which they hold, latest first. */
const greetings: readonly [hour: number, texts: readonly [string, ...string[]]][] = [
  [21, ['Working late?', 'Night owl mode', 'The late shift']],
  [17, ['Good evening', 'Evening', 'Winding down?']],
  [12, ['Good afternoon', 'Hey there', 'Afternoon']],
  [5, ['Good morning', 'Fresh start today', 'Morning']],
  [0, ["You're up early", 'Burning the midnight oil?', 'The quiet hours']],
];

/**
 * The first entry that the hour reaches wins, so the descending order matters: 14 passes over 21
 * and 17 and stops at 12. The entry for 0 guarantees a match for any hour of the day.
 */
const textsFor = (hour: number) => greetings.find(([from]) => hour >= from)![1];

export const getGreeting = (hour: number): string => textsFor(hour)[0];

export function getRandomGreeting(hour = new Date().getHours(), random = Math.random()): string {
  const texts = textsFor(hour);
  // `random` must be below 1: with three texts 0.5 gives index 1, but 1 would point past the end.
  return texts[Math.floor(random * texts.length)]!;
}
