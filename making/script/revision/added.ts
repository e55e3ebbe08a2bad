import { recordsIn, textIn } from '@/common/basics'
import type { Scene, Shot } from '../records'

/** A line or a picture that is new, behind another one of its scene. */
export interface Added {
  id: string
  after: string
  /** What is said in a picture. */
  lineId?: string | null
}

type Item = Record<string, unknown>

/** Each is a copy of what it follows, until it is told what is said or seen in it. */
export function withAdded(scene: Scene, added: readonly Added[]): Scene {
  const { narration, shots } = structuredClone(scene)
  for (const { id, after, lineId = null } of added) {
    const line = narration.findIndex((one) => one.id === after)
    const shot = shots.findIndex((one) => one.id === after)
    if (line >= 0)
      narration.splice(line + 1, 0, { ...narration[line]!, id, covers: undefined, action: undefined })
    else if (shot >= 0) shots.splice(shot + 1, 0, { ...shots[shot]!, ...NEW_SHOT, id, lineId })
  }
  return { ...scene, narration, shots: shots.map((shot, order) => ({ ...shot, order })) }
}

const NEW_SHOT: Partial<Shot> = { partOf: undefined, changes: [], lasts: undefined, wantsDialogue: undefined }

/** What a model adds to a scene, with ids of this scene in place of those that it made up. */
export function addedIn(answer: Item, scene: Scene): { answer: Item; added: Added[] } {
  const [lines, shots] = [recordsIn(answer.lines), recordsIn(answer.shots)]
  const taken = new Set([...scene.narration, ...scene.shots].map(({ id }) => id))
  const names = new Map<unknown, string>()
  const added: Added[] = []
  const idOf = (name: unknown) => names.get(name) ?? (taken.has(String(name)) ? String(name) : null)
  function add(name: unknown, after: string, lineId?: string | null): string {
    let count = 1
    while (taken.has(`${scene.id}_n${count}`)) count++
    const id = `${scene.id}_n${count}`
    taken.add(id)
    names.set(name, id)
    added.push({ id, after, lineId })
    return id
  }
  const lineAt = (id: string | null) => scene.shots.find((shot) => shot.id === id)?.lineId ?? id
  const pictureOf = (id: string | null) =>
    [...scene.shots, ...added].findLast(({ lineId }) => lineId && lineId === id)?.id ?? id
  const isNew = ({ id, after }: Item) => !taken.has(String(id)) && idOf(after) !== null

  const newLines: { item: Item; id: string }[] = []
  for (const item of lines)
    if (isNew(item) && textIn(item.text)) newLines.push({ item, id: add(item.id, lineAt(idOf(item.after))!) })
  for (const item of shots) if (isNew(item)) add(item.id, pictureOf(idOf(item.after))!, idOf(item.lineId))
  // Whatever is said is seen as well.
  const unseen = newLines.filter(({ id }) => !added.some(({ lineId }) => lineId === id))
  const pictures = unseen.map(({ item, id }) => {
    const before = added.find((one) => one.id === id)!.after
    const action = item.kind === 'beat' ? item.text : `${item.speaker ?? 'Somebody'} speaks`
    return { id: add({}, pictureOf(before)!, id), action }
  })
  const named = (item: Item) => ({ ...item, id: idOf(item.id) })
  return { answer: { ...answer, lines: lines.map(named), shots: [...shots.map(named), ...pictures] }, added }
}
