import type { MenuItem } from '#platform/types.ts';

const LINE: MenuItem = { type: 'separator' };
const command = (role: string, label: string): MenuItem => ({ role, label });

/** The labels are ours, what they do and their keys are the system's. */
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
      // On macOS the keys for copying and pasting reach the page only through these items.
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
        // Without keys: a slip of the hand would end the open project and its undo steps.
        { ...command('reload', '새로고침'), accelerator: '' },
        { ...command('forceReload', '강제 새로고침'), accelerator: '' },
        LINE,
        command('resetZoom', '실제 크기'),
        command('zoomIn', '확대'),
        command('zoomOut', '축소'),
        LINE,
        command('togglefullscreen', '전체 화면'),
        LINE,
        // In every build, so that a record can be read on a user's machine.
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

/** What a right click offers, from what lies under the pointer. */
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

/** Puts other items in the place of those that zoom the page. */
export function swapZoomItems(items: readonly MenuItem[], replacement: readonly MenuItem[]): MenuItem[] {
  const first = items.findIndex(isPageZoom);
  if (first < 0) return [...items];
  return [
    ...items.slice(0, first),
    ...replacement,
    ...items.slice(first).filter((item) => !isPageZoom(item)),
  ];
}
