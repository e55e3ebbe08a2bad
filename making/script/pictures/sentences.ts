import { isOnlyHeard } from '../checks/terms'
import type { Entity, NarrationLine, Scene } from '../records'
import { namedCharacters } from '../words/characters'

function decidedText({ action, inFrame = [], kind, beatSeconds = 3, sound, sfx }: NarrationLine): string {
  if (!action) return ''
  const frame = ` — in frame: ${inFrame.join(', ')}`
  if (kind === 'beat')
    return `${frame}; ${beatSeconds} s; ${sound === 'sfx' && sfx ? `sound: ${sfx}` : 'silence'}`
  return `${frame}; we see: ${action}${sfx ? `; sound under the words: ${sfx}` : ''}`
}

/** The sentences of a scene as the request for its pictures shows them, and what they bring with them. */
export function listSentences(
  { narration }: Pick<Scene, 'narration'>,
  entities: readonly Entity[],
  partsByLine: ReadonlyMap<string, number>,
) {
  const names = new Map(namedCharacters(entities).map(({ id, name }) => [id, name]))
  const speakerOf = ({ kind, speaker }: NarrationLine) =>
    kind === 'beat' ? undefined : names.get(speaker ?? '')
  const partsOf = ({ id }: NarrationLine) => partsByLine.get(id) ?? 1
  const lines = narration.map((line, index) => {
    const { kind, action, text, tone } = line
    const name = speakerOf(line)
    const heard = isOnlyHeard(line) ? `, only heard${line.heardFrom ? `, from ${line.heardFrom}` : ''}` : ''
    let said = name ? `${name}${heard}${tone && ` (${tone})`}: ${text}` : text
    if (kind === 'beat') said = `(beat) ${action || text}`
    const parts = partsOf(line)
    const split =
      parts > 1
        ? `  → ${parts} pictures: beat A is the action beginning, beat B its result${parts > 2 ? ', the beats between carry it on' : ''}`
        : ''
    return `${index + 1}. ${said}${decidedText(line)}${split}`
  })
  return {
    lines,
    isDecided: narration.some(({ action }) => action),
    isSpoken: narration.some((line) => speakerOf(line) && !isOnlyHeard(line)),
    /** Somebody speaks who isn't there. */
    isHeard: narration.some((line) => speakerOf(line) && isOnlyHeard(line)),
    hasTone: narration.some(({ tone }) => tone),
    hasBeat: narration.some(({ kind }) => kind === 'beat'),
    hasParts: narration.some((line) => partsOf(line) > 1),
  }
}

export type SentenceListing = ReturnType<typeof listSentences>

/** Which things a picture may show, by their ids. */
export const listEntities = (entities: readonly Entity[]): string =>
  JSON.stringify(
    entities.map(({ id, kind, name, gear, position }) => ({
      id,
      kind,
      name,
      ...(gear && { has: gear }),
      ...(kind === 'object' && position && { stands: position }),
    })),
  )

/** The fixed things of a place with where they stand. */
export const listAnchors = ({ anchors, anchorPositions = [] }: Entity): string =>
  anchors
    .map((anchor) => {
      const at = anchorPositions.find(({ name }) => anchor.toLowerCase().includes(name.toLowerCase()))
      const where = [at?.side, at?.depth].filter(Boolean).join(', ')
      return where ? `${anchor} (${where})` : anchor
    })
    .join('; ')
