/** The two colour sets that every screen draws with. Nothing else in the page names a colour. */
const light = {
  bg: '#FFFCF9',
  bgSubtle: '#FAF7F2',
  bgHover: '#F5F1EA',
  text: '#1A1815',
  textSoft: '#3D3A36',
  textMuted: '#7A756C',
  textFaint: '#B8B2A6',
  border: 'rgba(26, 24, 21, 0.06)',
  borderHover: 'rgba(26, 24, 21, 0.12)',
  glow: 'transparent',
  glowStrong: 'transparent',
  accent: '#C45D35',
  accentSoft: '#D4846A',
  onAccent: '#FFFFFF',
  success: '#2D9164',
  warning: '#C4860C',
  error: '#DC2626',
  indigo: '#6366F1',
  purple: '#8B5CF6',
};

export type Palette = Record<keyof typeof light, string>;

const dark: Palette = {
  bg: '#0F0E0D',
  bgSubtle: '#1A1918',
  bgHover: '#242220',
  text: '#FFFFFF',
  textSoft: '#E8E4DE',
  textMuted: '#A8A49C',
  textFaint: '#5C5850',
  border: 'rgba(255, 255, 255, 0.08)',
  borderHover: 'rgba(255, 255, 255, 0.14)',
  glow: 'transparent',
  glowStrong: 'transparent',
  accent: '#D4846A',
  accentSoft: '#B86E52',
  onAccent: '#FFFFFF',
  success: '#5ED99A',
  warning: '#F5C842',
  error: '#F87171',
  indigo: '#818CF8',
  purple: '#A78BFA',
};

export const palette: { light: Palette; dark: Palette } = { light, dark };

/** LinkedIn's brand blue, for LinkedIn marks. */
export const LINKEDIN_BRAND_COLOR = '#0A66C2';

/** The colours that outside services are known by, for their marks. */
export const BRAND_COLORS = {
  google: '#4285F4',
  gmail: '#EA4335',
  'google-calendar': '#4285F4',
  linkedin: LINKEDIN_BRAND_COLOR,
  whatsapp: '#25D366',
  slack: '#611F69',
  hubspot: '#FF7A59',
} as const;

/** What tells the categories of skills apart, in both themes. */
export const CATEGORY_COLORS = {
  Daily: '#F59E0B',
  LinkedIn: '#3B82F6',
  Email: '#6366F1',
  Newsletter: '#10B981',
  Sales: '#14B8A6',
  Research: '#8B5CF6',
  Calendar: '#F43F5E',
  Custom: '#C45D35',
} as const;

/**
 * Makes the palette the page's custom properties: `textSoft` becomes `--text-soft`. An element
 * with `data-palette` keeps the light or the dark set whatever the theme is.
 */
export function installPalette() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(
    `:root, [data-palette="light"] {${properties(light)}}\n:root.dark, [data-palette="dark"] {${properties(dark)}}`,
  );
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
}

function properties(colours: Palette): string {
  return Object.entries(colours)
    .map(([key, value]) => `--${kebabCase(key)}: ${value};`)
    .join(' ');
}

function kebabCase(key: string): string {
  return key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}
