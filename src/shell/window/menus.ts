import type { MenuItem } from '#platform/types.ts';

const LINE: MenuItem = { type: 'separator' };
const command = (role: string, label: string): MenuItem => ({ role, label });

/** The labels are our own. Functions and keyboard shortcuts are the system's. */
export function appMenuTemplate(displayName: string): MenuItem[] {
  return [
    {
      label: displayName,
      submenu: [
        command('about', `${displayName} 정보`),
        LINE,
        command('hide', `${displayName} 가리기`),
        command('hideOthers', '다른 항목 가리기'),
        command('unhide', '모두 보기'),
        LINE,
        command('quit', '종료'),
      ],
    },
    {
      // On macOS, the shortcuts for copying and pasting only work in the page because of these menu items.
      label: '편집',
      submenu: [
        command('undo', '실행 취소'),
        command('redo', '다시 실행'),
        LINE,
        command('cut', '잘라내기'),
        command('copy', '복사'),
        command('paste', '붙여넣기'),
        command('pasteAndMatchStyle', '서식 없이 붙여넣기'),
        command('delete', '삭제'),
        command('selectAll', '전체 선택'),
      ],
    },
    {
      label: '보기',
      submenu: [
        // Reloading has no shortcut, because pressing it by accident would close the open project and lose its undo
        // steps.
        { ...command('reload', '새로고침'), accelerator: '' },
        { ...command('forceReload', '강제 새로고침'), accelerator: '' },
        LINE,
        command('resetZoom', '실제 크기'),
        command('zoomIn', '확대'),
        command('zoomOut', '축소'),
        LINE,
        command('togglefullscreen', '전체 화면'),
        LINE,
        // Included in every build, so that errors can be examined on a user's machine.
        command('toggleDevTools', '진단 창 (개발자 도구)'),
      ],
    },
    {
      label: '창',
      submenu: [
        command('minimize', '최소화'),
        command('zoom', '확대/축소'),
        LINE,
        command('front', '모두 앞으로 가져오기'),
        LINE,
        command('close', '닫기'),
      ],
    },
  ];
}

export function contextMenuTemplate(under: { isEditable: boolean; selectionText: string }): MenuItem[] {
  const enabled = under.selectionText.trim() !== '';
  if (under.isEditable) {
    return [
      command('undo', '실행 취소'),
      command('redo', '다시 실행'),
      LINE,
      { ...command('cut', '잘라내기'), enabled },
      { ...command('copy', '복사'), enabled },
      command('paste', '붙여넣기'),
      LINE,
      command('selectAll', '전체 선택'),
    ];
  }
  if (enabled) return [command('copy', '복사'), LINE, command('selectAll', '전체 선택')];
  return [command('zoomIn', '확대'), command('zoomOut', '축소'), command('resetZoom', '실제 크기')];
}

const ZOOM_ROLES = ['zoomin', 'zoomout', 'resetzoom'];
const isPageZoom = ({ role }: MenuItem) => role !== undefined && ZOOM_ROLES.includes(role.toLowerCase());

/** Replaces the menu items that zoom the page. */
export function swapZoomItems(items: readonly MenuItem[], replacement: readonly MenuItem[]): MenuItem[] {
  const first = items.findIndex(isPageZoom);
  if (first < 0) return [...items];
  return [
    ...items.slice(0, first),
    ...replacement,
    ...items.slice(first).filter((item) => !isPageZoom(item)),
  ];
}
