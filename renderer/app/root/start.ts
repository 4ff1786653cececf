// Loaded apart, so that the page's first paint waits neither for the stylesheets nor for React.
import('./main');
