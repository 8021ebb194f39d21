import names from './tables/names.json';

/** Korean names for recordings with a title in another language. */
const BGM_KOREAN_NAMES: Readonly<Record<string, string | undefined>> = names;

export const bgmDisplayName = ({ id, title }: { id: string; title: string }): string =>
  BGM_KOREAN_NAMES[id] ?? title;
