import type { DialogFault } from './messages.ts';
import type { PageLink } from './transport.ts';

/**
 * Dims the page while a file dialog of the system is open, and tells the user so, because the dialog may be hidden
 * behind the window. The text of this function is written into the document, so it must not use anything outside
 * itself.
 */
export function veilBehindDialogs(link: PageLink): void {
  const STYLE = `
    dialog { padding: 20px 24px; text-align: center; font: inherit; outline: none; user-select: none;
      color: var(--text-1, #eceef0); background: var(--ground-2, #1d1f22);
      border: 1px solid var(--line, #2c2f34); border-radius: 12px; }
    dialog::backdrop { background: #000000a6; }
    p { margin: 0 0 14px; font-size: 15px; }
    button { padding: 8px 14px; font: inherit; color: inherit; cursor: pointer; border: 0;
      background: var(--ground-4, #30343a); border-radius: var(--radius-button, 8px); }`;

  const FAULTS: Record<DialogFault, string> = {
    'no-program': '파일 창을 띄울 프로그램이 없어요. zenity나 kdialog를 설치한 뒤 다시 해 주세요',
    failed: '파일 창을 열지 못했어요. 다시 해 주세요',
    'not-taken': '고른 파일을 넣지 못했어요. 다시 골라 주세요',
  };

  const element = <Name extends keyof HTMLElementTagNameMap>(name: Name, textContent = '') =>
    Object.assign(document.createElement(name), { textContent });
  const host = element('div');
  const veil = element('dialog');
  const text = element('p');
  const button = element('button');
  veil.append(text, button);
  host.attachShadow({ mode: 'open' }).append(element('style', STYLE), veil);

  // Registered before the page's own listeners, so that the page doesn't react to keys during that time.
  let isWaiting = false;
  const holdKey = (event: KeyboardEvent) => {
    if (!veil.open) return;
    event.stopImmediatePropagation();
    if (event.key === 'Escape' && isWaiting) event.preventDefault();
  };
  addEventListener('keydown', holdKey, true);
  // Removing the element after closing returns the focus to its previous place.
  veil.onclose = () => veil.open || host.remove();

  link.on('modal', ({ on, fault }) => {
    isWaiting = on;
    if (!on && !fault) return veil.close();
    text.textContent = fault ? FAULTS[fault] : '파일 창에서 고르기를 기다리고 있어요';
    button.textContent = fault ? '알겠어요' : '창이 안 보이면 다시 띄우기';
    button.onclick = () => (fault ? veil.close() : link.tell({ kind: 'raise-dialog' }));
    if (veil.open) return;
    document.body.append(host);
    veil.showModal();
  });
}
