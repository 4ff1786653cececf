/*
 * Starts the page: the palette and focus handling are set up before the first render, and the
 * following screens are prefetched after it is requested.
 */
import { createRoot } from 'react-dom/client';
import '../global.css';
import { keepFocus } from '../../ui/keep-focus';
import { installPalette, ThemeProvider } from '../theme';
import { ErrorBoundary } from './error-boundary';
import { prefetchScreens, Root } from './root';

installPalette();
keepFocus();
import('./fonts');

createRoot(document.getElementById('root')!).render(
  <ErrorBoundary>
    <ThemeProvider>
      <Root />
    </ThemeProvider>
  </ErrorBoundary>,
);
prefetchScreens();
