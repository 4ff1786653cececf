import { useEffect, useState } from 'react';

/** Addresses, or paths on the product's website, that a build may set. */
export const EXTERNAL_URLS = {
  PRIVACY_POLICY: import.meta.env.VITE_PRIVACY_POLICY_URL ?? '/privacy',
  TERMS_OF_USE: import.meta.env.VITE_TERMS_OF_USE_URL ?? '/terms',
  COMMUNITY: import.meta.env.VITE_COMMUNITY_URL ?? '/community',
} as const;

/** Where users write to when something doesn't work. */
export const FEEDBACK_ADDRESS: string =
  import.meta.env.VITE_FEEDBACK_ADDRESS ?? 'feedback@tindral.local';

/** The address of the product's website, once it is known. */
export function useWebsite(): string | undefined {
  const [website, setWebsite] = useState<string>();
  useEffect(() => {
    window.api.getWebUrl().then(setWebsite, () => {});
  }, []);
  return website;
}

/** The same as whole addresses. */
export function useExternalUrls() {
  const website = useWebsite();
  return {
    privacyPolicy: resolve(EXTERNAL_URLS.PRIVACY_POLICY, website),
    termsOfUse: resolve(EXTERNAL_URLS.TERMS_OF_USE, website),
    community: resolve(EXTERNAL_URLS.COMMUNITY, website),
  };
}

function resolve(address: string, website: string | undefined): string | undefined {
  return URL.canParse(address, website) ? new URL(address, website).href : undefined;
}

/** The link that writes to an address, and says nothing else, whatever came as the address. */
export function mailLink(address: string): string {
  // Not every mail program takes the escaped sign.
  return `mailto:${encodeURIComponent(address).replaceAll('%40', '@')}`;
}
