// Prints what the titles book says it counted in its appendix: node scripts/books/count-titles.mjs
import { loadAppModules } from '../app-modules.mjs';

const { readTitleExamples, clipFacts } = await loadAppModules(
  `export * from './src/guides/testing/title-examples.ts'; export * from './src/channel/publish/rules/clip-facts.ts';`,
);
const genres = readTitleExamples();
const all = genres.flatMap(({ examples }) => examples);
/**
 * Only the two title lines carry content, with an empty name and no cuts, so the concepts rest on
 * those lines alone.
 */
const conceptsOf = (example) => {
  const [line1, line2] = example.split(' / ');
  return clipFacts({ title: '', segments: [], design: { title: { line1, line2 } } }, null).titleConcepts;
};
/**
 * Averages one side of ' / ': 0 is the first line, 1 the second. For 1, an example without the
 * separator would throw.
 */
const meanLength = (line) =>
  (all.reduce((sum, each) => sum + each.split(' / ')[line].length, 0) / all.length).toFixed(1);

console.log('longest', Math.max(...all.map(({ length }) => length)), 'lines', meanLength(0), meanLength(1));
console.log('taken for a number', all.filter((each) => conceptsOf(each).includes('number')).length);
/**
 * A place in this list is a place within a genre's examples, so frame 3 is checked for 'number'.
 */
const concepts = ['question', 'reason', 'number', 'howto', 'compare', null, 'shock', null];
for (const [frame, concept] of concepts.entries()) {
  const ofFrame = genres.map(({ examples }) => examples[frame]);
  const known = ofFrame.filter((each) => conceptsOf(each).includes(concept)).length;
  console.log(
    `frame ${frame + 1}: digits ${ofFrame.filter((each) => /\d/.test(each)).length}, known ${known}`,
  );
}
