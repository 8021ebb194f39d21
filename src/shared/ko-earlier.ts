/**
 * The sentences about results that come late, come back or were kept. Every feature says them with the name of its
 * result, such as 대본 or 목소리.
 */
import { particleAfter } from './particles.ts';

const and = (what: string, particle: string) => what + particleAfter(what, particle);

/** A button that brings back what was replaced. */
export const backTo = (what: string) => `이전 ${and(what, '로')}`;

/** An order is open, and comes without another press. */
export const stillComing = (what: string) =>
  `전에 맡긴 ${and(what, '를')} 기다리고 있어요. 오면 저절로 들어가요`;

/** A result has come late, and the user has gone on by hand. `button` shows it. */
export const cameBehind = (what: string, button = backTo(what)) =>
  `전에 맡긴 ${and(what, '가')} 왔어요. 「${button}」를 누르면 나와요`;

/** The same wish has got an earlier answer. */
export const hereBefore = (what: string) => `전에 받은 ${and(what, '예요')}. 한 번 더 누르면 새로 만들어요`;

/** The server has deleted a result before it was fetched. */
export const tooLate = (what: string) => `${and(what, '는')} 하루가 지나서 받을 수 없어요`;

/** Nothing will come. `happened` tells why, as a whole sentence without a full stop. */
export const orderAnew = (happened: string) => `${happened}. 다시 누르면 새로 만들어요`;

/** An order has ended without a result, which the user was told would come by itself. */
export const neverCame = (what: string) => orderAnew(`전에 맡긴 ${and(what, '가')} 오지 않았어요`);

/** The user who had ordered something has signed out. */
export const ofOtherAccount = (what: string) =>
  `다른 계정으로 만들던 ${and(what, '예요')}. 그 계정으로 로그인하면 이어서 할 수 있어요`;

/** A limit is used up, by the server's word for it. */
export const LIMITS_USED = {
  daily: '오늘 만들 수 있는 만큼 다 만들었어요. 내일 다시 할 수 있어요',
  limit: '만들 수 있는 양을 다 썼어요. 다시 채워지면 할 수 있어요',
  budget: '지금은 서버가 더 만들 수 없어요. 나중에 다시 할 수 있어요',
} as const;
