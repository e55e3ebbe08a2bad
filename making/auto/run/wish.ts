import { textIn } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { AskJson } from '../transport'

const SYSTEM =
  'One clip of a film is made again, with what its user says of it. Their words come one after the other; what is said later replaces what it contradicts. Say in English, in one or two short sentences, what the clip has to show now. "looks" is true when its very first picture has to look different (who or what is in it, hair, clothes, things, place, light), and false when only what happens, moves or sounds does. "says" is null unless other words shall be spoken: then all that is spoken in the clip from now on, in the language of the film and as the user words it. These words never stand in "wish", which is empty when nothing else changes. Answer as JSON: {"wish": "…", "looks": boolean, "says": "…"}'

export async function wishOf(said: readonly string[], spoken: string | undefined, askJson: AskJson | null) {
  const answer = await askJson?.({
    system: SYSTEM,
    user: [
      ...(spoken ? [`SPOKEN SO FAR: ${spoken}`] : []),
      ...said.map((note, index) => `${index + 1}. ${note}`),
    ].join('\n'),
  }).catch(unlessStopped(null, '[autovideo] the wish for a clip stays as it was written:'))
  const text = answer && 'wish' in answer ? textIn(answer.wish) : ''
  const words = spoken && answer && 'says' in answer ? textIn(answer.says) : ''
  const says = words && words !== spoken ? words : null
  return {
    /** Other words that are spoken in it. */
    says,
    /** What a clip shall show after all that was said of it, in the language of its order. */
    text: text || says ? text : said.join('; then: '),
    /** The picture that it begins with shows it otherwise. */
    looks: Boolean(answer && 'looks' in answer && answer.looks === true),
  }
}
