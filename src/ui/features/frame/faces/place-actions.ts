// Actions that search the picture for faces and other content, and the resulting edits. Each action is one undo step. A
// result reaches its clip wherever the user is by then, unless the clip has got another source.
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { createFaceSearch } from './face-search.ts';
import { findProduct } from './find-product.ts';
import { createFollowActions } from './follow-actions.ts';
import { createPlaceWork, type Finders } from './place-work.ts';
import { createBarsActions } from './source-bars.ts';
import { createTalkActions } from './talk-actions.ts';

export function createPlaceActions(editor: Editor, finders: () => Finders) {
  const work = createPlaceWork(editor, finders);
  const search = createFaceSearch(work);
  const talk = createTalkActions(work, search);
  return {
    get: work.store.get,
    subscribe: work.store.subscribe,
    ...createFollowActions(work, search),
    ...createBarsActions(work, talk),
    runLayout: talk.runLayout,
    queueTalk: talk.queueTalk,
    labelSpeakersPrecisely: talk.labelSpeakersPrecisely,
    pickTalkPerson: talk.pickTalkPerson,
    findPeople: search.findPeople,
    findProduct: () => findProduct(work, search),
    stop() {
      const { faces, speakers, talkLocalCancel } = finders();
      talk.stop();
      for (const cancel of [faces.cancelTrack, speakers.cancel, talkLocalCancel])
        void cancel({ projectId: work.sourceNow().projectId });
    },
  };
}
