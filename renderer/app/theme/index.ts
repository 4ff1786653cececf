export {
  BRAND_COLORS,
  CATEGORY_COLORS,
  installPalette,
  LINKEDIN_BRAND_COLOR,
  type Palette,
  palette,
} from './palette';
export { ThemeContext, ThemeProvider } from './theme-provider';
export {
  getSystemTheme,
  THEME_CHANGE_EVENT,
  type Theme,
  type ThemeChoice,
  useTheme,
} from './use-theme';
