/** The sites that the link reader knows by their hosts. Every other site is read by the general rules. */
export const SITES = {
  /** With their sub-hosts. A link to one of them is a video, and no page to read. */
  video: [
    'youtube.com',
    'youtu.be',
    'youtube-nocookie.com',
    'vimeo.com',
    'dailymotion.com',
    'twitch.tv',
    'tiktok.com',
    'tv.naver.com',
    'chzzk.naver.com',
    'tv.kakao.com',
  ],
  /** With their sub-hosts. They draw their pictures by script. */
  shops: ['coupang.com', 'smartstore.naver.com', 'brand.naver.com'],
  portal: { name: 'naver', login: 'nid.naver.com' },
  blog: {
    desktop: 'blog.naver.com',
    mobile: 'm.blog.naver.com',
    postPages: ['postview.naver', 'postview.nhn'],
    photos: 'pstatic.net',
  },
  place: {
    desktop: 'place.naver.com',
    mobile: 'm.place.naver.com',
    inMap: 'pcmap.place.naver.com',
    maps: ['map.naver.com', 'm.map.naver.com'],
  },
  stores: {
    /** Its pictures come from "is1-ssl", "is2-ssl" and so on under this domain. */
    apple: { page: 'apps.apple.com', pictures: 'mzstatic.com' },
    play: { page: 'play.google.com', pictures: 'play-lh.googleusercontent.com' },
  },
};

const VIDEO_EXT = /\.(?:mp4|m4v|mov|webm|mkv|avi|m3u8|mpd|flv|wmv)$/i;

export const isUnder = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`);

export const isShopHost = (host: string) => SITES.shops.some((shop) => isUnder(host, shop));

export const isVideoUrl = ({ hostname, pathname }: URL) =>
  SITES.video.some((site) => isUnder(hostname, site)) || VIDEO_EXT.test(pathname);

export const appStoreOf = ({ hostname }: URL) =>
  (['apple', 'play'] as const).find((store) => SITES.stores[store].page === hostname) ?? null;

export const pathSteps = (url: URL) => url.pathname.split('/').filter(Boolean);

/** A blog's desktop page keeps its text in an inner frame, which a plain fetch doesn't get. The mobile page has none. */
export function mobileBlogUrl(url: URL): URL | null {
  if (url.hostname !== SITES.blog.desktop) return null;
  const steps = pathSteps(url);
  const isPostPage = steps.length === 1 && SITES.blog.postPages.includes(steps[0]!.toLowerCase());
  const [blog, post, more] = isPostPage ? ['blogId', 'logNo'].map((key) => url.searchParams.get(key)) : steps;
  if (more || !/^[\w-]{1,50}$/.test(blog ?? '') || !/^\d{1,20}$/.test(post ?? '')) return null;
  return new URL(`https://${SITES.blog.mobile}/${blog}/${post}`);
}
