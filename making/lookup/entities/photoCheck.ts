import { type AskVision, recordIn, said } from './ask'
import type { LookedUpEntity } from './terms'

const DESCRIBED = 300

/** What a model says to the question; null when it says neither. */
export function verdictOf(answer: string): boolean | null {
  const shows = recordIn(answer)?.shows
  if (typeof shows === 'boolean') return shows
  if (shows !== undefined && shows !== null) return /^(true|yes|ja)$/i.test(String(shows).trim())
  if (/^(yes|ja|true)(?!\p{L})/iu.test(answer)) return true
  return /^(no|nein|false)(?!\p{L})/iu.test(answer) ? false : null
}

/** Whether a photo shows what it was found for; null when nobody can tell. */
export async function checkPhoto(
  picture: string,
  { id, name = '', descriptor }: LookedUpEntity,
  ask: AskVision | null,
): Promise<boolean | null> {
  if (!ask) return null
  const described = descriptor ? `: ${descriptor.slice(0, DESCRIBED)}` : ''
  return verdictOf(
    await said(ask, picture, `research:${id}`, [
      `Does picture 1 show ${name}${described}?`,
      'Answer as strict JSON: {"shows": <true|false>}.',
      'shows = true when the main thing in the photo is that kind of thing (the same object, animal, building or place); false when it shows something else, a map, a diagram, a logo, a drawing of text, or only people.',
      'Answer with the JSON object only.',
    ]),
  )
}
