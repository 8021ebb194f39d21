import { editor } from '#ui/editor/editor-store.ts';
import { createStore, selected } from '#ui/kit/store.ts';

const offer = createStore({ isOffered: false });

/** Whether the server writes copy. */
export const copyOffered = selected(offer, ({ isOffered }) => isOffered);

/** Asks with every project and tab that is opened, so that a server that was away is found again. The core keeps the answer. */
export function followCopyOffer(): void {
  let asked = '';
  const look = () => {
    const { project, tab } = editor.get();
    const place = project.id && `${project.id} ${tab}`;
    if (place === asked) return;
    asked = place;
    if (!place) return;
    qxDesktop!.shorts.copy.supported().then(
      (isOffered) => offer.set({ isOffered }),
      () => {},
    );
  };
  editor.subscribe(look);
  look();
}
