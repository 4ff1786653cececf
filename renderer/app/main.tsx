/*
 * Starts the page: the palette is installed before the first render, and the error boundary stands
 * outside the theme and the screens.
 */
import { createRoot } from 'react-dom/client';
import './global.css';
import { ErrorBoundary } from './error-boundary';
import { prefetchScreens, Root } from './root';
import { installPalette, ThemeProvider } from './theme';

installPalette();
import('./fonts');

createRoot(document.getElementById('root')!).render(
  <ErrorBoundary>
    <ThemeProvider>
      <Root />
    </ThemeProvider>
  </ErrorBoundary>,
);
prefetchScreens();
