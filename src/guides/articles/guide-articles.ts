import {
  CHURCH_ARTICLES,
  FAQ,
  FIRST_ARTICLES,
  GUIDE_COPY,
  type GUIDE_SECTIONS,
  MORE_ARTICLES,
} from './ko-articles.ts';

export interface GuideArticle {
  /** Votes use this id. The feedback service accepts only letters, digits and hyphens, and at most 64 characters. */
  id: string;
  section: keyof typeof GUIDE_SECTIONS;
  title: string;
  summary: string;
  steps: readonly string[];
  action?: 'make' | 'connections';
  /** What it explains is done by the server, for users who have signed in. */
  needsAccount?: true;
}

interface GuideSources {
  tips: readonly string[];
  news: readonly { id: string; name: string; line: string }[];
  /** Also includes the articles of the church edition. */
  church: boolean;
}

export function guideArticles({ tips, news, church }: GuideSources): GuideArticle[] {
  const { tourTitle, tourSummary, disconnectTitle, disconnectSummary, disconnectWarning } = GUIDE_COPY;
  return [
    { id: 'tour', section: 'start', title: tourTitle, summary: tourSummary, steps: tips, action: 'make' },
    ...FIRST_ARTICLES,
    ...(church ? CHURCH_ARTICLES : []),
    ...MORE_ARTICLES,
    {
      id: 'disconnect',
      section: 'channels',
      title: disconnectTitle,
      summary: disconnectSummary,
      steps: [disconnectWarning],
      action: 'connections',
    },
    ...Object.entries(FAQ).map(
      ([id, [title, summary, answer]]): GuideArticle => ({
        id: `faq-${id}`,
        section: 'trouble',
        title,
        summary,
        steps: [answer],
      }),
    ),
    ...news.map(
      ({ id, name, line }): GuideArticle => ({
        id: `news-${id}`,
        section: 'news',
        title: name,
        summary: line,
        steps: [line],
      }),
    ),
  ];
}
