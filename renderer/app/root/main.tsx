import { createRoot } from 'react-dom/client';
import '../global.css';
import { installPalette, ThemeProvider } from '../theme';
import { ErrorBoundary } from './error-boundary';
import { prefetchScreens, Root } from './root';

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
