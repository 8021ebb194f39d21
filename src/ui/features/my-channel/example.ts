import type { ChannelInsights } from '#channel/plans/insight-records.ts';

/** An invented channel, shown as an example before the first analysis. */
export const EXAMPLE: ChannelInsights = {
  channel: { id: '', title: '동네 산책 일기', subscribers: 3200, videoCount: 86, viewCount: 940_000 },
  recent: { count: 30, averageViews: 8400, medianViews: 5100, shortsShare: 0.7 },
  top: [],
  topics: [],
  recentShorts: [],
  sections: {
    patterns: [
      { label: '장소가 든 제목', count: 11, averageViews: 13_000 },
      { label: '질문하는 제목', count: 6, averageViews: 8700 },
      { label: '날짜로 쓴 제목', count: 13, averageViews: 4400 },
    ],
    rhythm: { perWeek: 2.5, weekdays: [1, 2, 5, 2, 6, 9, 5], bestHour: 18 },
    split: { shorts: { count: 21, averageViews: 10_800 }, long: { count: 9, averageViews: 2800 } },
    comments: {
      summary: '어디인지 묻는 댓글이 많아요.',
      tones: [
        { label: '질문', share: 0.5 },
        { label: '응원', share: 0.4 },
      ],
      wishes: [],
    },
  },
};
