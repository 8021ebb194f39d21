/** Websites for which the link reader has special rules. All others are read by the general rules. */
export const SITES = {
  /** Includes subdomains. A link to one of these hosts is a video and not a page to read. */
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
  /** Includes subdomains. These shops load their pictures by script. */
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
    /** The store's pictures come from "is1-ssl", "is2-ssl" and so on under the domain in `pictures`. */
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

/**
 * The desktop page of a blog has its text in an inner frame, which a direct download doesn't include. The mobile page
 * has no such frame.
 */
export function mobileBlogUrl(url: URL): URL | null {
  if (url.hostname !== SITES.blog.desktop) return null;
  const steps = pathSteps(url);
  const isPostPage = steps.length === 1 && SITES.blog.postPages.includes(steps[0]!.toLowerCase());
  const [blog, post, more] = isPostPage ? ['blogId', 'logNo'].map((key) => url.searchParams.get(key)) : steps;
  if (more || !/^[\w-]{1,50}$/.test(blog ?? '') || !/^\d{1,20}$/.test(post ?? '')) return null;
  return new URL(`https://${SITES.blog.mobile}/${blog}/${post}`);
}
