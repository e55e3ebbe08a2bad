import { directionIn, type reviseFlaggedScene, type Scene } from '@/making/script'

type Changes = NonNullable<Awaited<ReturnType<typeof reviseFlaggedScene>>>

/** A scene with what was written anew. */
export function rewritten(scene: Scene, { lines, shots }: Changes): Scene {
  const byId = <Item extends { id: string }>(list: readonly Item[]) =>
    new Map(list.map((one) => [one.id, one]))
  const [newLines, newShots] = [byId(lines), byId(shots)]
  return {
    ...scene,
    narration: scene.narration.map((line) => {
      const change = newLines.get(line.id)
      if (!change) return line
      const isBeat = change.kind === 'beat'
      const sound = isBeat ? (line.sfx ? 'sfx' : 'silence') : 'speech'
      return { ...line, ...change, text: change.text.trim(), sound }
    }),
    shots: scene.shots.map((shot) => {
      const action = newShots.get(shot.id)?.action
      return action ? { ...shot, action, subjectAction: action, travel: directionIn(action) } : shot
    }),
  }
}
