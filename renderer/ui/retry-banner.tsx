/*
 * Shows the given text in a banner whose button calls the query's `refetch`; what that returns is
 * dropped, so the button learns of the progress through `isFetching` alone, which makes it busy
 * with 'Trying...'.
 */
import type { ReactNode } from 'react';
import { Banner } from './banner';
import { Button } from './button';

interface Props {
  tone: 'warning' | 'error';
  query: { isFetching: boolean; refetch: () => unknown };
  className?: string;
  children: ReactNode;
}

/** Says that something could not be loaded, and loads it anew. */
export function RetryBanner({ tone, query: { isFetching, refetch }, className, children }: Props) {
  return (
    <Banner
      tone={tone}
      className={className}
      action={
        <Button
          variant="ghost"
          size="sm"
          busy={isFetching && 'Trying...'}
          onClick={() => void refetch()}
        >
          Try again
        </Button>
      }
    >
      {children}
    </Banner>
  );
}
