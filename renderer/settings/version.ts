/** The application's version, fixed when the page is built. */
export const VERSION: string = import.meta.env.VITE_VERSION;
