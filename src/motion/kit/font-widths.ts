/**
 * Contains the widths of characters in the fonts for motions. With these fixed values, stage and film lay out a drawing
 * in the same way, and neither has to read a font.
 */

import { graphemesOf, hasEmoji } from '#shared/letters.ts';

/** The characters from space to ~, and other common ones. */
const SIGNS = [...Array.from({ length: 95 }, (_, index) => String.fromCharCode(32 + index)), ...'·“”‘’₩×°'];

/**
 * Widths in thousandths of the font size, by family: first Korean syllables and all other wide characters, then each of
 * `SIGNS`, with - for missing ones. In Black Han Sans and Jua the width of syllables varies by a few percent, and the
 * value is that of a wide one.
 */
const WIDTHS: Readonly<Record<string, readonly [wide: number, signs: string]>> = {
  'Pretendard Black': [
    725,
    `183 285 314 538 541 859 565 164 354 354 490 562 257 386 252 332 589 409 525 549 569 543 556 496 560 556
     252 252 562 562 562 484 730 643 543 624 596 505 476 628 610 236 476 579 464 757 590 646 533 648 542 541
     557 589 643 884 616 618 562 354 332 354 405 400 404 480 524 491 524 494 325 526 524 237 237 491 237 763
     523 508 526 526 350 476 327 526 490 710 483 490 480 354 326 354 562 252 432 432 244 244 770 562 377`,
  ],
  Pretendard: [
    725,
    `193 257 315 523 528 805 544 165 327 327 452 548 241 377 237 311 553 393 512 535 551 526 539 482 540 539
     237 237 548 548 548 451 733 602 534 607 588 494 472 614 603 223 458 556 458 740 594 631 522 632 530 528
     539 590 602 837 575 583 537 327 311 327 391 382 400 467 512 472 512 481 308 510 503 215 215 467 215 737
     501 494 510 510 327 452 310 500 472 687 462 472 460 327 298 327 548 237 407 407 221 221 767 548 369`,
  ],
  'Pretendard Light': [
    725,
    `202 210 301 501 501 692 495 163 273 273 393 518 210 356 205 270 489 354 494 510 510 490 503 455 503 503
     205 205 518 518 518 394 739 525 515 578 571 471 464 591 589 199 424 511 445 707 604 604 498 604 503 501
     503 593 525 751 498 517 492 273 270 273 353 349 391 441 488 440 488 460 273 478 463 177 177 418 176 688
     460 469 477 477 280 407 279 458 433 644 418 433 420 273 242 273 518 205 332 332 165 165 747 518 357`,
  ],
  'Black Han Sans': [
    840,
    `294 302 363 739 540 845 779 255 415 415 508 471 265 471 262 498 588 588 588 588 588 588 588 588 588 588
     301 304 435 471 435 413 800 717 696 588 759 624 553 706 765 353 430 698 535 954 771 741 694 741 724 678
     588 714 708 966 696 659 693 421 498 421 483 471 - 667 700 540 700 665 422 630 700 353 353 659 364 1005
     700 694 700 700 441 619 428 694 612 941 635 612 624 446 380 446 588 - 504 504 268 261 1005 588 -`,
  ],
  Jua: [
    760,
    `270 265 398 753 562 695 688 317 306 311 511 490 256 426 180 430 550 369 526 494 564 518 555 544 522 529
     209 228 491 463 487 507 792 628 500 555 546 493 489 547 547 252 561 511 489 620 562 569 526 581 536 546
     578 570 606 716 565 556 547 425 430 425 421 476 - 517 428 415 425 456 364 446 423 192 374 381 193 561
     441 499 442 444 438 408 460 443 474 603 463 492 438 425 327 439 568 - 270 270 - - - - -`,
  ],
  NanumMyeongjoExtraBold: [
    825,
    `237 321 278 536 536 749 746 153 317 317 555 555 237 555 237 377 466 466 466 466 466 466 466 466 466 466
     356 356 476 555 476 455 741 631 532 632 684 532 482 684 735 277 328 632 532 885 734 734 481 734 632 441
     581 632 633 885 684 632 632 317 377 317 436 436 250 437 488 403 488 386 285 437 488 234 234 488 234 733
     488 488 488 488 335 335 285 488 437 690 488 437 386 317 219 317 625 251 383 383 251 251 885 825 825`,
  ],
  'Gothic A1 ExtraBold': [
    639,
    `155 210 390 502 394 684 466 243 300 300 377 377 241 377 241 264 377 377 377 377 377 377 377 377 377 377
     241 241 377 377 377 391 631 450 448 452 463 408 382 480 475 195 351 444 373 574 478 480 438 480 453 412
     387 471 421 598 426 433 407 300 254 300 366 338 243 370 396 352 396 379 238 385 381 181 186 361 182 561
     379 381 396 395 255 337 251 377 358 506 371 359 334 300 204 300 541 239 382 382 241 241 619 377 294`,
  ],
  'Gothic A1': [
    631,
    `155 207 369 488 388 666 450 230 295 295 371 371 235 371 235 251 371 371 371 371 371 371 371 371 371 371
     235 235 371 371 371 381 622 438 441 441 456 402 376 472 470 191 342 433 364 569 473 472 431 472 444 405
     376 467 408 582 410 418 401 295 241 295 353 324 230 364 389 343 389 372 231 379 376 178 182 351 176 552
     373 374 389 389 249 330 245 371 347 493 354 347 325 295 196 295 525 232 366 366 235 235 603 371 287`,
  ],
  'Do Hyeon': [
    768,
    `300 304 302 745 558 695 601 187 248 248 521 448 189 475 200 395 550 339 486 503 560 526 555 527 538 511
     218 222 344 450 354 467 700 534 532 550 570 570 552 560 567 229 478 538 552 605 565 560 542 590 566 583
     506 565 534 860 518 504 529 310 395 301 389 417 208 484 486 451 476 506 366 486 494 206 203 464 216 817
     506 476 478 490 426 474 340 500 449 746 454 445 424 334 194 326 541 - 308 308 208 208 745 397 303`,
  ],
};

interface FontWidths {
  wide: number;
  signs: ReadonlyMap<string, number>;
}
const fonts = new Map<string, FontWidths>(
  Object.entries(WIDTHS).map(([family, [wide, list]]) => {
    const widths = list.split(/\s+/).map((width) => Number(width) / 1000);
    const signs = SIGNS.map((sign, index) => [sign, widths[index]!] as const);
    return [family, { wide: wide / 1000, signs: new Map(signs.filter(([, width]) => width > 0)) }];
  }),
);

const isWide = (code: number) =>
  (code >= 0xac00 && code <= 0xd7a3) ||
  (code >= 0x1100 && code <= 0x11ff) ||
  (code >= 0x2e80 && code <= 0xa4cf) ||
  (code >= 0xf900 && code <= 0xfaff) ||
  (code >= 0xff00 && code <= 0xff60) ||
  (code >= 0x2190 && code <= 0x2bff) ||
  '…—※'.includes(String.fromCodePoint(code));

/** Signs that hold several letters, such as ㈜, ㎡ and ℃, are much wider than a syllable. */
const isSquared = (code: number) => (code >= 0x3200 && code <= 0x33ff) || code === 0x2103;

/** All emoji come from the same font, whatever the font of the text. Squared signs are as wide. */
const EMOJI_EM = 1.08;
/** Width of characters that are neither listed nor wide. */
const OTHER_EM = 0.5;

/** Returns the width of a text in the font of an override tag such as `\fnJua`. */
export function textWidth(font: string, text: string, px: number): number {
  const { wide, signs } = fonts.get(font.replace('\\fn', ''))!;
  let em = 0;
  for (const sign of graphemesOf(text)) {
    const own = signs.get(sign);
    if (own !== undefined) em += own;
    else if (hasEmoji(sign) || isSquared(sign.codePointAt(0)!)) em += EMOJI_EM;
    else if (isWide(sign.codePointAt(0)!)) em += wide;
    // An accent doesn't make its letter wider.
    else em += signs.get(sign.normalize('NFD')[0]!) ?? OTHER_EM;
  }
  return em * px;
}

/** Uses Black Han Sans. It is the widest font, so this also works for unknown ones. */
export const bigTextWidth = (text: string, px: number) => textWidth('Black Han Sans', text, px);
