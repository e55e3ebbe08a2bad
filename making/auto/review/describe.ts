/*
 * Rewrites the description of a character, object or place after a correction, with a model if
 * there is one and otherwise by appending the correction to the old words.
 */
import { textIn } from '@/common/basics'
import type { Entity } from '@/making/script'
import type { AskJson } from '../transport'

const SYSTEM = `You keep the description of one character, object or place of a film. It goes word for word into the order of every picture and clip. Rewrite it in English so that the correction holds and nothing in it says otherwise any more; keep all that the correction leaves alone word for word, and add nothing. Answer with JSON: {"descriptor": "…"}`

/** What somebody or something looks like from now on. */
export async function describeAnew(
  { name, kind, descriptor }: Entity,
  note: string,
  askJson: AskJson | null,
): Promise<string> {
  const user = `${kind.toUpperCase()}: ${name}\nDESCRIPTION: ${descriptor}\nCORRECTION: ${note}`
  // Without a model, or with an answer that holds no descriptor, "a queen" and the note "older"
  // become "a queen; corrected: older".
  const answer = (await askJson?.({ system: SYSTEM, user })) as { descriptor?: unknown } | null | undefined
  // Nobody there to rewrite it: the last word counts.
  return textIn(answer?.descriptor) || [descriptor, `corrected: ${note}`].filter(Boolean).join('; ')
}
