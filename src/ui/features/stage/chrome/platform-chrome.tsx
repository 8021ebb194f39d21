import {
  Bookmark,
  Camera,
  EllipsisVertical,
  Forward,
  Heart,
  type LucideIcon,
  MessageCircle,
  MessageSquareText,
  Music,
  Repeat2,
  Search,
  Send,
  ThumbsUp,
} from 'lucide-react';
import { useId } from 'react';
import styles from './chrome.module.css';
import { type ChromePart, chromeParts, chromeTextWidth, type Glyph, SHADES } from './chrome-layouts.ts';
import type { Platform } from './guide-prefs.ts';

const WIDTH = 360;
const HEIGHT = 640;
const COUNT_GAP = 11;
const COUNT_SIZE = 10.5;
const INK = '#111';

const GLYPHS: Record<Exclude<Glyph, 'disc'>, LucideIcon> = {
  thumb: ThumbsUp,
  heart: Heart,
  comment: MessageSquareText,
  bubble: MessageCircle,
  share: Forward,
  send: Send,
  remix: Repeat2,
  keep: Bookmark,
  search: Search,
  camera: Camera,
  more: EllipsisVertical,
  music: Music,
};

type PartOf<Kind> = Extract<ChromePart, { kind: Kind }>;

function GlyphMark({ glyph, size: share, flip, count }: PartOf<'glyph'>) {
  const size = share * WIDTH;
  if (glyph === 'disc') {
    return (
      <>
        <circle r={0.5 * size} fill="#222" stroke="#ddd" />
        <circle r={0.3 * size} fill="none" stroke="#666" />
        <circle r={0.13 * size} fill="#ddd" />
      </>
    );
  }
  const Icon = GLYPHS[glyph];
  return (
    <>
      <g transform={flip && 'rotate(180)'}>
        <Icon x={-size / 2} y={-size / 2} size={size} color="#fff" />
      </g>
      {count && (
        <text y={size / 2 + COUNT_GAP} fontSize={COUNT_SIZE} fontWeight={600} textAnchor="middle">
          {count}
        </text>
      )}
    </>
  );
}

function Avatar({ size, badge }: PartOf<'avatar'>) {
  const r = (size * WIDTH) / 2;
  const arm = 0.18 * r;
  return (
    <>
      <circle r={r} fill="#c9cdd2" stroke="#fff" />
      <circle r={0.34 * r} cy={-0.22 * r} />
      <path d={`M${-0.62 * r} ${0.66 * r}a${0.62 * r} ${0.46 * r} 0 0 1 ${1.24 * r} 0z`} />
      {badge && (
        <>
          <circle r={0.36 * r} cy={r} />
          <path d={`M${-arm} ${r}h${2 * arm}M0 ${r - arm}v${2 * arm}`} stroke={INK} strokeWidth={1.5} />
        </>
      )}
    </>
  );
}

function Text({ part, platform }: { part: PartOf<'text'>; platform: Platform }) {
  const { text, role, bold, dim } = part;
  const size = part.size * WIDTH;
  const width = chromeTextWidth(text, size);
  if (role === 'button') {
    const [w, h] = [width + 1.5 * size, 1.75 * size];
    const isSolid = platform === 'youtube';
    return (
      <>
        <rect y={-h / 2} width={w} height={h} rx={h / 2} stroke="#fff" fillOpacity={isSolid ? 1 : 0.1} />
        <text x={w / 2} fontSize={size} fontWeight={700} textAnchor="middle" fill={isSolid ? INK : undefined}>
          {text}
        </text>
      </>
    );
  }
  return (
    <>
      <text fontSize={size} fontWeight={bold ? 700 : 500} opacity={dim && 0.7}>
        {text}
      </text>
      {platform === 'tiktok' && role === 'tab' && !dim && (
        <rect x={0.3 * width} y={0.8 * size} width={0.4 * width} height={2} rx={1} />
      )}
    </>
  );
}

function Bar({ w, h, played }: PartOf<'bar'>) {
  const [width, height] = [w * WIDTH, h * WIDTH];
  return (
    <>
      <rect y={-height / 2} width={width} height={height} opacity={0.35} />
      <rect y={-height / 2} width={played * width} height={height} />
    </>
  );
}

interface PlatformChromeProps {
  platform: Platform;
  channel: string;
  caption: string;
}

/** Imitates what a platform shows over the video on a phone. */
export function PlatformChrome({ platform, channel, caption }: PlatformChromeProps) {
  const id = useId();
  const { top, bottom } = SHADES[platform];
  return (
    <svg
      className={styles.sheet}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      aria-hidden="true"
      data-chrome={platform}
    >
      <linearGradient id={`${id}bottom`} x2={0} y2={1}>
        <stop stopOpacity={0} />
        <stop offset={1} stopOpacity={0.5} />
      </linearGradient>
      <linearGradient id={`${id}top`} x2={0} y2={1}>
        <stop stopOpacity={0.35} />
        <stop offset={1} stopOpacity={0} />
      </linearGradient>
      <rect y={(1 - bottom) * HEIGHT} width={WIDTH} height={bottom * HEIGHT} fill={`url(#${id}bottom)`} />
      <rect width={WIDTH} height={top * HEIGHT} fill={`url(#${id}top)`} />
      <g className={styles.marks}>
        {chromeParts(platform, channel, caption).map((part) => (
          <g key={`${part.x} ${part.y}`} transform={`translate(${part.x * WIDTH} ${part.y * HEIGHT})`}>
            {part.kind === 'glyph' && <GlyphMark {...part} />}
            {part.kind === 'avatar' && <Avatar {...part} />}
            {part.kind === 'text' && <Text part={part} platform={platform} />}
            {part.kind === 'bar' && <Bar {...part} />}
          </g>
        ))}
      </g>
    </svg>
  );
}
