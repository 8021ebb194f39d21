/*
 * Builds the page, and its headers, with which the local callback server answers the browser
 * during a sign-in. The kind of result selects the title, text, colour and sign, and the rest of
 * the page is the same for all three. The product name is the only text that comes from the
 * caller, and it is escaped.
 */
import { escapeHtml } from '#shared/html.ts';

export type ResultKind = 'ok' | 'fail' | 'pending';

/**
 * Title and text go into the HTML unescaped, so they must not contain markup characters. The text
 * follows the product name in the same paragraph. The sign is path data for a circle around 60,60
 * with a radius of 13.5, so it has to stay near that point.
 */
const KINDS: Record<ResultKind, { title: string; text: string; colour: string; sign: string }> = {
  ok: {
    title: '로그인됐어요',
    text: '앱으로 돌아가 이어서 만들어요. 이 창은 닫아도 돼요.',
    colour: '#1f9d61',
    sign: 'M55 60.5l3.5 3.5 6.5-7.5',
  },
  fail: {
    title: '로그인을 마치지 못했어요',
    text: '앱에서 다시 시도해 주세요.',
    colour: '#dc4545',
    sign: 'M60 54.5v6.5M60 65.5v.1',
  },
  pending: {
    title: '로그인을 확인하고 있어요',
    text: '앱에서 결과를 확인해 주세요.',
    colour: '#6f757d',
    sign: 'M60 54v6.5l4 2.5',
  },
};

/**
 * The inline style element needs 'unsafe-inline'. The page's address contains the sign-in code, so
 * it must not be passed on as a referrer.
 */
export const resultPageHeaders = () => ({
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:",
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
  'X-Content-Type-Options': 'nosniff',
});

/**
 * The page that the browser shows after a sign-in. It has no scripts, loads nothing and contains nothing about the
 * user.
 */
export function resultPageHtml(kind: ResultKind, productName: string): string {
  const { title, text, colour, sign } = KINDS[kind];
  // The view box starts at -12 and is 88 wide, so its middle is 32, the middle of the 64-wide
  // square. The badge ends at 60 + 13.5 + 1.5 = 75, just inside the right edge at 76.
  return `<!doctype html>
<html lang="ko">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<meta name="referrer" content="no-referrer">
<title>${title}</title>
<style>
  :root { --ground: #f3f4f5; --card: #fff; --line: #e2e4e7; --text: #161719; --soft: #5b6169; }
  @media (prefers-color-scheme: dark) {
    :root { --ground: #0f1011; --card: #26292d; --line: #30343a; --text: #eceef0; --soft: #a3a9b1; }
  }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; background: var(--ground);
    color: var(--text); font: 15px/1.6 Pretendard, system-ui, sans-serif; word-break: keep-all; }
  main { max-width: 300px; margin: 16px; padding: 40px; border: 1px solid var(--line); border-radius: 16px;
    background: var(--card); text-align: center; }
  h1 { margin: 12px 0 8px; font-size: 21px; }
  p { margin: 0; color: var(--soft); text-wrap: balance; }
</style>
<main>
  <svg width="88" height="76" viewBox="-12 0 88 76" aria-hidden="true">
    <rect width="64" height="64" rx="14" fill="#161719"/>
    <rect x="20" y="12" width="24" height="40" rx="6" fill="#ff7a52"/>
    <circle cx="60" cy="60" r="13.5" fill="${colour}" stroke="var(--card)" stroke-width="3"/>
    <path d="${sign}" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round"/>
  </svg>
  <h1>${title}</h1>
  <p>${escapeHtml(productName)} ${text}</p>
</main>
</html>
`;
}
