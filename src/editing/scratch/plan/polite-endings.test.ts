import { expect, test } from 'vitest';
import { hasFormalEnding, toPoliteEndings } from './polite-endings.ts';

test('formal endings turn polite', () => {
  const pairs =
    `먹습니다 먹어요|받습니다 받아요|받았습니다 받았어요|좋습니다 좋아요|학생입니다 학생이에요|친구입니다 친구예요
    |규모입니다 규모예요|9,900원입니다 9,900원이에요|아닙니다 아니에요|드립니다 드려요|기다립니다 기다려요|갑니다 가요
    |추천합니다 추천해요|됩니다 돼요|배웁니다 배워요|압니다 알아요|만듭니다 만들어요|보냅니다 보내요`
      .split('|')
      .map((pair) => pair.trim().split(' '));
  expect(pairs.map(([formal]) => toPoliteEndings(`${formal}.`))).toEqual(
    pairs.map(([, polite]) => `${polite}.`),
  );
  expect(toPoliteEndings('싸게 팝니다! 아무도 모를 겁니다')).toBe('싸게 팔아요! 아무도 모를 거예요');
  const told =
    '할 겁니다. 좋을 겁니다. 이런 겁니다. 전화를 겁니다. 댓글을 답니다. 반하고 맙니다. 돈을 법니다. 놀랍니다.';
  const said =
    '할 거예요. 좋을 거예요. 이런 거예요. 전화를 걸어요. 댓글을 달아요. 반하고 말아요. 돈을 벌어요. 놀라요.';
  expect(toPoliteEndings(told)).toBe(said);
});

test('what could come out wrong stays as it is', () => {
  const kept =
    '덥습니다 듣습니다 그렇습니다 보입니다 움직입니다 모입니다 깁니다 웁니다 하십니다 예쁩니다 PRO입니다 합니다만 아니다 Thanks';
  expect(toPoliteEndings(kept)).toBe(kept);
  const unsure = '먹을 겁니다. 좋답니다. 선물이랍니다. 이런 얘깁니다. 특징을 갖습니다. 먼지를 빨아들입니다.';
  expect(toPoliteEndings(unsure)).toBe(unsure);
  expect(['덥습니다.', '그건 아니다.', '좋아요'].map(hasFormalEnding)).toEqual([true, false, false]);
});
