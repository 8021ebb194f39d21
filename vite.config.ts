import { existsSync, readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import names from './src/brand-name.json' with { type: 'json' };
import churchNames from './src/church/brand-name.json' with { type: 'json' };
import { bookFacts } from './src/guides/book-facts.ts';
import { brandFor } from './src/shared/brand.ts';
import { normalizeFlavor } from './src/shared/edition.ts';

const flavor = normalizeFlavor(process.env.QX_FLAVOR);
const { shortName } = brandFor(flavor, flavor === 'church' ? churchNames : names);

function chapterText(book: string, chapter: string): string {
  const path = `src/guides/books/${book}/${chapter}.md`;
  return existsSync(path) ? readFileSync(path, 'utf8') : '';
}

export default defineConfig({
  root: 'src/ui',
  base: './',
  plugins: [
    react(),
    {
      // jassub imports this polyfill for older browsers. Ours doesn't need it, and its GPL licence would apply to the
      // whole page.
      name: 'without-frame-callback-polyfill',
      enforce: 'pre',
      resolveId: (name) => (name === 'rvfc-polyfill' ? '\0nothing' : null),
      load: (id) => (id === '\0nothing' ? '' : null),
    },
    {
      name: 'edition',
      transformIndexHtml: (html, { bundle = {} }) => ({
        html: html.replace(/(?<=<title>)[^<]*/, shortName),
        tags: [
          { tag: 'meta', attrs: { name: 'qx-flavor', content: flavor }, injectTo: 'head' },
          // Text is invisible until its font has loaded. The style sheet alone would request the font only with the
          // first text.
          ...Object.keys(bundle)
            .filter((file) => /Pretendard.*\.woff2$/.test(file))
            .map((file) => ({
              tag: 'link',
              attrs: { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `./${file}` },
              injectTo: 'head' as const,
            })),
        ],
      }),
    },
  ],
  define: { __QX_FLAVOR__: JSON.stringify(flavor), __EBOOK_FACTS__: JSON.stringify(bookFacts(chapterText)) },
  worker: { format: 'es' },
  build: {
    // With several style sheets, which rule wins would depend on the panel that was opened first.
    cssCodeSplit: false,
    outDir: '../../build/ui',
    emptyOutDir: true,
    target: 'esnext',
    chunkSizeWarningLimit: 4000,
  },
});
