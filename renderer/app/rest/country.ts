const COUNTRIES = ['US', 'UK', 'FR', 'DE', 'NL', 'IT', 'IL', 'CA', 'BR', 'ES', 'IN'];

/** The user's country as LinkedIn sign-in names it, read from the interface language. */
export function countryFromLocale(): string {
  const region = (navigator.language || 'en-US').split('-')[1]?.toUpperCase() ?? 'US';
  const country = region === 'GB' ? 'UK' : region;
  return COUNTRIES.includes(country) ? country : 'US';
}
