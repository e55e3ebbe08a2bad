/*
 * Builds the text that asks a vision model to check a drawn picture against what was expected of
 * it. One list of keys grows with what the expectation holds, and the whole question is written
 * from that list, so the requested JSON and its explanations stay in step. The key names are a
 * contract with `readJudgeVerdict`, which looks them up by the same spelling. A key that is left
 * out here comes back there as null or not at all, which is different from false.
 */
import { joinPresent, labelled } from '../../prompts/words'
import type { JudgeExpectation } from './expectation'

/** A product is asked for by itself. */
export const otherObjects = ({ objects = [], product }: JudgeExpectation) =>
  objects.filter(({ name }) => name !== product)

const YES_OR_NO = 'true or false'

/** What a model that sees is asked about a picture. */
export function judgeQuestion(expectation: JudgeExpectation): string {
  // A missing `placed` counts as an empty list, so no person keys are asked.
  const { shows, product, photo, placed = [] } = expectation
  // `people` and `text` are asked about each picture; the other keys depend on the expectation.
  const keys: { key: string; values: string; means: string }[] = [
    {
      key: 'people',
      values: 'an integer',
      means:
        'how many separate human figures are in picture 1, counting every person once, partial bodies and reflections included; 0 when there is no person.',
    },
    {
      key: 'text',
      values: YES_OR_NO,
      means:
        'true only when captions, subtitles, a watermark or other letters are drawn onto the picture; writing that belongs to what is shown (a label, a sign, a page) does not count.',
    },
  ]
  // Put in front, so that the model judges the whole scene before it counts and looks for details.
  if (shows)
    keys.unshift({
      key: 'shows',
      values: YES_OR_NO,
      means: `whether picture 1 shows this: "${shows}". It is the first moment of a film clip: what happens has only begun. false when somebody or something that is named there is missing, or when somebody stands out who isn't named, such as a second copy of a person. Darkness, blur, and who or what is cut off by a near camera are no reason.`,
    })
  if (product)
    keys.push({
      key: 'product_visible',
      values: YES_OR_NO,
      means: `true when "${product}", its container or package, can be seen in picture 1.`,
    })
  // Needs the photograph as well: the wording speaks of picture 2, which means nothing without
  // one.
  if (product && photo)
    keys.push({
      key: 'product_matches',
      values: YES_OR_NO,
      means:
        'true when the product in picture 1 is the same product as the photograph in picture 2: the same kind of container, the same label design and colours.',
    })
  // Keys count from 1 while the list counts from 0: the second placed person becomes
  // `person_2_side`, and the reader puts that answer back at index 1.
  for (const [index, { name, look }] of placed.entries())
    keys.push({
      key: `person_${index + 1}_side`,
      values: '"left", "centre", "right" or "absent"',
      means: `where in picture 1 the person who looks like this stands: ${joinPresent([name, look], ' — ')}. "left" or "right" half of the picture as seen, "centre", or "absent" when nobody like that is there.`,
    })
  // Numbered after the product is filtered out. With objects cup, soap and lamp and the product
  // soap, lamp is `object_2_visible`, so answers must be matched against `otherObjects`, not
  // against `objects`.
  for (const [index, { name, look }] of otherObjects(expectation).entries())
    keys.push({
      key: `object_${index + 1}_visible`,
      values: YES_OR_NO,
      means: `true when ${name}${labelled(' (', look, ')')} can be seen in picture 1.`,
    })
  // The list is walked twice: once for the JSON outline, as in {"people": an integer, "text": true
  // or false}, and once for a line on the meaning of each key.
  return [
    'Look carefully at picture 1 and answer as strict JSON with exactly these keys:',
    `{${keys.map(({ key, values }) => `"${key}": ${values}`).join(', ')}}`,
    ...keys.map(({ key, means }) => `${key}: ${means}`),
    'Answer with the JSON object only.',
  ].join('\n')
}
