import { registerLongformChannels } from '#ai/longform/longform-channels.ts';
import { createLongformClient } from '#ai/longform/longform-client.ts';
import { type RecommendServices, registerRecommendChannels } from '#ai/recommend/recommend-channels.ts';
import { createRecommendClient, recommendTag } from '#ai/recommend/recommend-client.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** `requestExtras` returns an edition's additional request fields. */
type EditionShape = Pick<RecommendServices, 'requestExtras'>;

/** Requests proposed clips and the plan of a long cut from the server, based on a whole transcript. */
export function buildProposals(core: Core, { requestExtras }: EditionShape = {}): Concern {
  const { slots, jobBoard, speed, notifyIfAway } = core;
  const isChurch = core.brand.flavor === 'church';
  const recommend = createRecommendClient(core.server);
  const longform = createLongformClient(core.server);
  slots.recommendClient = recommend;
  core.removalFollowers.add(({ id }) => {
    for (const more of [false, true]) recommend.cancel(recommendTag(id, more));
    longform.cancel(id);
  });

  const noteUse = (kind: 'recommend' | 'longform') => core.capture('ai_used', { kind });

  return {
    register(frame) {
      registerRecommendChannels(frame, {
        client: recommend,
        ledger: core.ledger,
        held: slots.heldStore,
        async loadProject(id) {
          const loaded = await slots.projectStore.load({ id });
          return loaded.ok ? (loaded.project as Project) : null;
        },
        jobBoard,
        speed,
        requestExtras,
        autoDraftQuietFor: (projectId) => slots.autoDrafts.isQuiet(projectId),
        notifyIfAway,
        noteUse: () => noteUse('recommend'),
      });
      registerLongformChannels(frame, {
        client: longform,
        ledger: core.ledger,
        held: slots.heldStore,
        async isProject(id) {
          const loaded = await slots.projectStore.load({ id });
          return loaded.ok || loaded.reason !== 'not-found';
        },
        jobBoard,
        onPlan() {
          notifyIfAway(isChurch ? '긴 영상 다듬기 계획이 왔어요.' : '롱폼 컷편집 계획이 도착했습니다.');
          noteUse('longform');
        },
      });
    },
    stop() {
      recommend.cancel();
      longform.cancel();
    },
  };
}
