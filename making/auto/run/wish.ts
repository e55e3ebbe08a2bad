import { messageOf, textIn } from '@/common/basics'
import { isCancel } from '@/making/model'
import type { AskJson } from '../transport'

const SYSTEM =
  'One clip of a film is made again, with what its user says of it. Their words come one after the other; what is said later replaces what it contradicts. Say in English, in one or two short sentences, what the clip has to show now. "looks" is true when its very first picture has to look different (who or what is in it, hair, clothes, things, place, light), and false when only what happens, moves or sounds does. Answer as JSON: {"wish": "…", "looks": boolean}'

interface Wish {
  /** What a clip shall show after all that was said of it, in the language of its order. */
  text: string
  /** The picture that it begins with shows it otherwise. */
  looks: boolean
}

export async function wishOf(said: readonly string[], askJson: AskJson | null): Promise<Wish> {
  const answer = await askJson?.({
    system: SYSTEM,
    user: said.map((note, index) => `${index + 1}. ${note}`).join('\n'),
  }).catch((error) => {
    if (isCancel(error)) throw error
    console.warn('[autovideo] the wish for a clip stays as it was written:', messageOf(error))
    return null
  })
  const text = answer && 'wish' in answer ? textIn(answer.wish) : ''
  return {
    text: text || said.join('; then: '),
    looks: Boolean(answer && 'looks' in answer && answer.looks === true),
  }
}
