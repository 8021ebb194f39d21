import names from './tables/names.json';

/** For recordings whose own title isn't Korean. */
const BGM_KOREAN_NAMES: Readonly<Record<string, string | undefined>> = names;

export const bgmDisplayName = ({ id, title }: { id: string; title: string }): string =>
  BGM_KOREAN_NAMES[id] ?? title;
