/**
 * A way to write dates. Making one is slow, so each is kept, but not beyond a change of the computer's
 * time zone: it would go on with the old one.
 */
export function dateFormat(
  options: Intl.DateTimeFormatOptions,
  locale?: string,
): (date: Date | string) => string {
  let format: Intl.DateTimeFormat | undefined;
  let madeIn = '';
  return (date) => {
    const here = zone();
    if (!format || here !== madeIn) {
      format = new Intl.DateTimeFormat(locale, options);
      madeIn = here;
    }
    return format.format(new Date(date));
  };
}

/** Its distance from UTC in winter and summer: asking for the name would take longer than writing a date. */
const zone = () =>
  [new Date(2025, 0).getTimezoneOffset(), new Date(2025, 6).getTimezoneOffset()].join();
