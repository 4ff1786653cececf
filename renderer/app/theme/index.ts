export {
  BRAND_COLORS,
  CATEGORY_COLORS,
  installPalette,
  LINKEDIN_BRAND_COLOR,
  type Palette,
  palette,
} from './palette';
export { ThemeProvider } from './theme-provider';
export {
  type Theme,
  useTheme,
} from './use-theme';
