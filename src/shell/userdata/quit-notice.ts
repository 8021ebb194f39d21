import { basename, join } from 'node:path';
import { isProcessAlive } from '#kit/process/process-alive.ts';
import type { Brand } from '#shared/brand.ts';
import { escapeHtml } from '#shared/html.ts';
import { type Fs, userDataFs } from './folder-probe.ts';
import type { BlockedStartup } from './user-data-plan.ts';

/** Error codes that usually disappear when the earlier application is closed or this one is started again. */
const PASSING = new Set([
  '',
  'aside-failed',
  'rename-failed',
  'gone',
  'EBUSY',
  'ETXTBSY',
  'EAGAIN',
  'EMFILE',
  'ENFILE',
]);

/** Whether another start can't help. The notice then doesn't suggest one. */
function isLastingMoveFailure(code: string, platform: NodeJS.Platform): boolean {
  // Windows also reports EPERM for a file that is only open in another program.
  return !PASSING.has(code) && !(platform === 'win32' && code === 'EPERM');
}

/**
 * Returns the name of the earlier application as the user knew it, or an empty string when only its package name is
 * left.
 */
export function oldAppNameOf({
  legacyUserDataNames,
  packageName,
}: Pick<Brand, 'legacyUserDataNames' | 'packageName'>): string {
  const isShown = (name: string) => name !== '' && name.toLowerCase() !== packageName.toLowerCase();
  return legacyUserDataNames.find(isShown) ?? '';
}

type Action = 'folder' | 'help';

interface QuitMessage {
  message: string;
  detail: string;
  actions: Action[];
}

export function userDataQuitMessage(
  startup: BlockedStartup,
  platform: NodeJS.Platform,
  oldAppName: string,
): QuitMessage {
  if (startup.reason === 'move-failed' && isLastingMoveFailure(startup.code, platform)) {
    return {
      message: '예전 자료 폴더를 옮기지 못했어요',
      detail:
        '앱 이름이 바뀌어 예전 자료를 새 자리로 옮기려 했는데 폴더 권한이나 위치 때문에 옮기지 못했어요. ' +
        `예전 자료는 그대로 있어요. [폴더 보기]로 폴더를 확인하거나 [도움말]을 봐 주세요. (까닭: ${startup.code})`,
      actions: ['folder', 'help'],
    };
  }
  return {
    message: `예전 앱(${oldAppName || basename(startup.from) || '예전 앱'})을 닫고 다시 켜 주세요`,
    detail:
      startup.reason === 'move-failed'
        ? '앱 이름이 바뀌어 예전 자료를 새 자리로 옮기려 했는데 옮기지 못했어요. ' +
          '예전 앱을 닫은 뒤 이 앱을 다시 켜면 옮겨요. 예전 자료는 그대로 있어요.'
        : '예전 앱이 켜져 있어 자료를 옮기지 않았어요. ' +
          '예전 앱을 닫은 뒤 이 앱을 다시 켜면 작업을 그대로 옮겨 와요.',
    actions: [],
  };
}

/**
 * The notice's buttons link to this address. It is never loaded: the application reads the link to find out which
 * button was pressed.
 */
const WISHES = 'https://notice.invalid';

export function userDataQuitAction(address: string): Action | null {
  if (!URL.canParse(address)) return null;
  const { origin, pathname } = new URL(address);
  if (origin !== WISHES) return null;
  return (['folder', 'help'] as const).find((action) => pathname === `/${action}`) ?? null;
}

const BUTTONS: Readonly<Record<Action, string>> = { help: '도움말', folder: '폴더 보기' };

/** Returns a page that loads nothing else. Its buttons float to the right, so the first one appears last. */
export function userDataQuitPage({ message, detail, actions }: QuitMessage, title: string): string {
  const wishes = (['help', 'folder'] as const)
    .filter((action) => actions.includes(action))
    .map((action) => `<button onclick="location.href='${WISHES}/${action}'">${BUTTONS[action]}</button>`);
  return `<!doctype html>
<html lang="ko">
<meta charset="utf-8">
<meta name="google" content="notranslate">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>${escapeHtml(title)}</title>
<style>
  body { margin: 24px; color: #1d1f22; background: #fff; word-break: keep-all;
    font: 14px/1.6 system-ui, "Apple SD Gothic Neo", "Malgun Gothic", "Noto Sans CJK KR", sans-serif }
  h1 { margin: 0 0 8px; font-size: 16px }
  p { margin: 0 0 20px }
  button { float: right; margin-left: 8px; padding: 8px 16px; border: 0; border-radius: 8px;
    font: inherit; color: inherit; background: #eceef0 }
  button[autofocus] { color: #fff; background: #1d1f22 }
</style>
<body data-user-data-quit>
<h1>${escapeHtml(message)}</h1>
<p>${escapeHtml(detail)}</p>
<button autofocus onclick="window.close()">확인</button>
${wishes.join('\n')}
</body>
</html>
`;
}

export function userDataQuitLogLine(startup: BlockedStartup, time: string): string {
  const why = [startup.reason, 'code' in startup ? startup.code : ''].filter(Boolean).join(' ');
  return `${time} [user-data] 켜지 않음(${why}): ${startup.from}\n`;
}

/**
 * Returns the path of the log for this notice. It is never in the user-data folder, because a file there would look
 * like data at the next start. On Windows this excludes the system's folder for logs.
 */
export function userDataQuitLogPath(
  platform: NodeJS.Platform,
  logsDir: string,
  tempDir: string,
  productName: string,
): string {
  return platform !== 'win32' && logsDir
    ? join(logsDir, 'user-data-move.log')
    : join(tempDir, `${productName}-user-data-move.log`);
}

/** Returns the temporary folder for the desktop layer in a run that only shows the notice. */
export function closingDir(tempDir: string, productName: string, pid: number): string {
  return join(tempDir, `${productName}-closing-${pid}`);
}

/** Removes such folders of finished runs. Returns their names. */
export function sweepClosingDirs(
  tempDir: string,
  productName: string,
  fs: Fs = userDataFs,
  isAlive = isProcessAlive,
): string[] {
  const start = `${productName}-closing-`;
  const isLeft = (name: string) => {
    const pid = name.startsWith(start) ? name.slice(start.length) : '';
    return /^[1-9]\d*$/.test(pid) && !isAlive(Number(pid));
  };
  try {
    return fs.readdirSync(tempDir).filter((name) => {
      if (!isLeft(name)) return false;
      try {
        fs.rmSync(join(tempDir, name), { recursive: true });
        return true;
      } catch {
        return false;
      }
    });
  } catch {
    return [];
  }
}
