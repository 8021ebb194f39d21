/** The background colour of a text card, by template. White text has a contrast of at least 4.5 on each. */
export const CARD_COLORS: Readonly<Record<string, string>> = {
  product: '#1e3a5f',
  unboxing: '#3b2f63',
  beauty: '#7a3e5b',
  'before-after': '#2f4858',
  cooking: '#8a4b2a',
  news: '#1f2a44',
  howto: '#22543d',
  top5: '#5b2a86',
  travel: '#1d5c63',
  store: '#6b3a2e',
  summary: '#2d3748',
  story: '#4a3b2a',
  cartoon: '#3d5a80',
  clay: '#7b4b2a',
};
export const CARD_DEFAULT_COLOR = '#14213d';

export interface TextCard {
  color: string;
  word: string;
}

export const cardColorOf = (templateId: string): string =>
  (Object.hasOwn(CARD_COLORS, templateId) && CARD_COLORS[templateId]) || CARD_DEFAULT_COLOR;
