import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore, selected } from '#ui/kit/state/store.ts';

const offer = createStore({ isOffered: false });

export const copyOffered = selected(offer, ({ isOffered }) => isOffered);

/**
 * Asks the server whenever a project or tab opens, so that a server that was unreachable is found again. The core
 * caches the response.
 */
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
