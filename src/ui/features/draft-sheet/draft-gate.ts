import { fitLine, PLATFORM_LIMITS, platformFit } from '#channel/publish/rules/platform-fit.ts';
import type { AiMadeRows } from '#shared/ai-kinds.ts';
import { aiKindsUsed, marksOf } from '#shared/ai-label.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { PostTexts, Privacy, SocialAccount } from '#shared/social.ts';
import { isCreditedEmoji } from '#ui/editor/films/bake.ts';
import { maskRangesOf } from '#ui/features/person-masks/mask-search.ts';
import { BLOCKS } from './ko-sheet.ts';

type ExportNeed = 'pause' | 'person' | 'translate' | 'precision';

function isHalfTranslated({ segments }: Clip): boolean {
  const shown = segments
    .flatMap(({ captions }) => captions)
    .filter(({ hidden, excluded, text }) => !hidden && !excluded && text.trim());
  return new Set(shown.map(({ translation }) => translation?.language)).size > 1;
}

/** Lists what must be done to clips before export. The application does everything automatically except translation. */
export function exportNeeds(project: Project, clips: readonly Clip[], precision = false): ExportNeed[] {
  const needs = clips.flatMap((clip) => [
    clip.design.pauseAuto && !clip.design.pauseAuto.ran && ('pause' as const),
    maskRangesOf(project, clip).length > 0 && ('person' as const),
    isHalfTranslated(clip) && ('translate' as const),
  ]);
  return [...new Set([...needs, precision && ('precision' as const)])].flatMap((need) => need || []);
}

/** Exact word times can't be prepared here, only waited for. */
export const canPrepare = (needs: readonly ExportNeed[]) =>
  needs.includes('pause') || needs.includes('person');

export interface KnownFiles {
  credits: Readonly<Record<string, unknown>>;
  made: AiMadeRows;
}

/**
 * Whether a person should check the video before it is posted, because it contains other people's material. Without
 * `known`, every file except the source counts.
 */
export function hasOutsideMaterial(
  project: Project,
  clips: readonly Clip[],
  known: KnownFiles | null,
): boolean {
  return clips.some((clip) => {
    const files = marksOf(clip.design);
    if (aiKindsUsed(project, clip, known?.made).length > 0 || files.some(isCreditedEmoji)) return true;
    return known ? files.some((path) => Object.hasOwn(known.credits, path)) : files.length > 0;
  });
}

/** TikTok requires choices for each video, so its accounts are never included. */
export const usableAccounts = (connected: readonly SocialAccount[], longestSeconds: number) =>
  connected.filter(
    ({ platform }) =>
      platform !== 'tiktok' && longestSeconds <= (PLATFORM_LIMITS[platform].seconds ?? longestSeconds),
  );

export interface SheetFacts {
  signedIn: boolean;
  /** Null until they are read. */
  connected: readonly SocialAccount[] | null;
  isOffline: boolean;
  /** The connected accounts that accept the chosen clips. */
  accounts: readonly SocialAccount[];
  /** Null until it is read. */
  day: { used: number; left: number } | null;
  posts: readonly PostTexts[];
  needs: readonly ExportNeed[];
  /** Null while it is being checked. */
  material: boolean | null;
  account: SocialAccount | null;
  privacy: Privacy | null;
  rights: boolean;
}

export type DraftBlock = keyof typeof BLOCKS;

function whyNoAccount({ connected, isOffline }: SheetFacts): DraftBlock {
  if (!connected) return isOffline ? 'offline' : 'waiting';
  if (connected.length === 0) return 'accounts';
  return connected.every(({ platform }) => platform === 'tiktok') ? 'tiktokOnly' : 'tooLong';
}

/** Returns the first problem to solve and its message; null when the clips can be scheduled. */
export function draftPublishGate(facts: SheetFacts): { block: DraftBlock; why: string } | null {
  const { signedIn, accounts, day, posts, needs, material, account, privacy, rights } = facts;
  const misfit =
    account && posts.map((post) => platformFit(account.platform, post)).find(({ level }) => level === 'over');
  const blocks: [DraftBlock, unknown][] = [
    ['loggedIn', !signedIn],
    [whyNoAccount(facts), accounts.length === 0],
    [day?.used ? 'dayLeft' : 'dayUnread', day?.left === 0],
    ['waiting', material === null || day === null],
    ['clips', posts.length === 0],
    ['untitled', posts.some(({ title }) => title === '')],
    ['material', material],
    ['prep', needs.includes('translate') && !canPrepare(needs)],
    ['place', !account],
    ['checks', misfit],
    ['privacy', !privacy],
    ['rights', !rights],
  ];
  const [block] = blocks.find(([, applies]) => applies) ?? [];
  if (!block) return null;
  return {
    block,
    why: block === 'checks' && misfit ? `${BLOCKS.checks} · ${fitLine(misfit)}` : BLOCKS[block],
  };
}
