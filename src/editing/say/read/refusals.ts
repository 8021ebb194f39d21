// Recognises texts that mention an edit without asking for it.
import type { SayReason } from '#shared/say-types.ts';
import { USUAL_SPEED } from './read-clip.ts';
import { TOO_QUIET } from './read-sound.ts';
import { HIDE } from './read-texts.ts';
import { ANY_TARGET } from './targets.ts';
import { phrase, words } from './word-list.ts';
import { GRIPE, has, without } from './words.ts';

export const UNDO = words`
  취소, 되돌[려리릴], 되살[려리], (지운|뺀|없앤|자른|날린) \S+ (다시 )?(살려|살리), 원래대로, 원상 복구, 복구
  복원, 이전으로, (방금|아까|조금) 전으로, 이전 상태, 아까대로, 아까처럼
  (방금|아까) (한|했던|바꾼|고친|자른)? [거것꺼걸](?! ?(보다|처럼|만큼)), 롤백, 언두, 무르
  undo, revert, restore, go back
`;
export const START_OVER = words`
  (처음|첨|맨 앞)(부터|으로) (다시|새로|할|하고 싶|돌아), (다시|새로) (처음|첨)부터, 지우고 (다시|새로)
  start over, from scratch
`;
const HOW = words`
  어떻게(?! 좀), 어떡, 어케, 어디, 방법, 하는 법, 왜, 뭘 ?로, 뭐로, 뭐야, 뭔가요, 뭐예요, 뭔데, 무슨 뜻, 얼마
  몇 (초|분|배)[야이인예], 어때, 어떨까, 나을까, 좋을까, 나아\?, 야 (돼|되나|할까|하나|될까)요?\?, 알려, 설명
  되는 거[야예], (줬|했|됐|졌|랐|웠|였|앴|뺐|렸)(어|나|니|는지|습니까)요?\?
  (커|작아|빨라|느려|있어|있나|많아)요?\?(?<!수 있..?.?)
  how(?! about), why, where(?! i ), what, should i, did, does, ^(is|are)(?= (?!it possible).*\?)
`;
const EDIT = words`
  해, 하, 할, 했, 빼, 뺄, 뺐, 지워, 지우, 잘라, 자르, 자를, 키워, 키우, 줄여, 줄이, 넣, 꺼, 끄, 바꿔, 바꾸
  없애, 올려, 내려, 돌려, 커, 크, 작
`;
const NOT = words`
  [지진] ?는? ?(마|말|않|못), 면 안 (돼|되|됨|됩), (?<![가-힣])안 ${EDIT}
  싫, 금지, 그대로, 놔둬(?<![에로]\s*놔둬), 냅둬, 내버려, 유지
  있어도 (돼|되|될|됩|괜찮), 건드리, 건들, (?<![가-힣§])됐[어다], 괜찮[아습], 아니, 아냐, 그만(?!큼), 나중에
  말아, 말자, 말 것, (?<!면 |게 |도 |기 )좋(다|네|아요?(?![가-힣])), 마음에 들어, 맘에 들어
  don'?t, do not, never, not, no need, stop, nevermind, shouldn'?t, as is, alone
`;
/** Questions that are polite requests. */
const POLITE = words`
  (주|주시)면 안 (돼|되|될)\S*, 면 안 (될까|되나|되겠)\S*, 면 안 돼요? \?
  (?<=게(는|요)? )안 (되나|될까|돼요?(?= ?\?))\S*, 수 (는 )?없[을나어]\S*, (주지|주시지) 않(을래|겠)\S*
  어떻게 (좀|안 될까\S*)
`;
const OWN_TARGET = words`(the |any )?(background )?(captions?|subtitles?|music)`;
const NO_NEED = phrase`\b(i )?(don'?t|do not) (need|want) (?=${OWN_TARGET}[.!\s]*$)`;

/** A picture that should no longer be mirrored or turned, as in 「좌우 바뀐 거 원래대로」. This isn't a request to undo. */
const TURNED_BACK = words`(?<=(바뀐|뒤집힌|돌아간|누운) (거|것|걸|게)?)\s*원래대로( 돌려)?`;
const DEAL_WITH = words`
  어떻게 (좀 )?해 ?(줘|주)\S*, (?<=(잡음|소음|소리) (좀 )?)어떻게 (좀 )?안 (되|돼|될)\S*
`;
/** A question that is meant as a request, such as 「더 밑으로 못 내려?」. */
const COULD_YOU_NOT = words`(?<![가-힣])못 (?=[가-힣]+ ?\?)`;
const UNLIKED = words`(나오|보이|들리|있)는 (게|거|것)이? (싫|별로)\S*, 그만 (나오|들리)게\S*`;

/** Turns polite questions and dislikes into the requests that they stand for. */
export const asRequest = (plain: string) =>
  plain
    .replace(DEAL_WITH, ' 잡아줘')
    .replace(COULD_YOU_NOT, '')
    .replace(POLITE, ' 해줘')
    .replace(NO_NEED, 'remove ')
    .replace(UNLIKED, '빼줘')
    .replace(TURNED_BACK, ' 바로 잡아');

/** Expects normalised text. Returns null when the text is a request. */
export function refusalOf(plain: string): SayReason | null {
  const text = without(asRequest(plain), ANY_TARGET, USUAL_SPEED, HIDE, TOO_QUIET, GRIPE);
  if (has(text, HOW)) return 'how';
  if (has(text, UNDO)) return 'undo';
  // In these phrases, the words before 「빼고」 name what should stay.
  if (/(?:빼고|제외하고)는?\s*(?:나머지|다(?![시른음듬운])|전부|모두|싹)/.test(text) && !/\d초/.test(text))
    return 'split';
  // 끌 in 「끌 필요 없어」 is a word of HIDE, so the text above lacks it.
  const isUnwanted = /(?:지|하)\s*마|[할울일를뺄앨릴을끌꿀출길낼]\s*필요[가는도]?\s*없/.test(plain);
  return has(text, NOT) || isUnwanted ? 'not' : null;
}
