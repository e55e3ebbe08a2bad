import type { Shot, Storyboard } from '@/making/script'

const withShots = (
  storyboard: Storyboard,
  change: (shot: Shot, speaker: string | null) => Shot,
): Storyboard => ({
  ...storyboard,
  scenes: storyboard.scenes.map((scene) => ({
    ...scene,
    shots: scene.shots.map((shot) => {
      const line = scene.narration.find(({ id }) => id === shot.lineId)
      const speaks = line && line.kind !== 'beat' && line.speaker && line.speaker !== 'narrator'
      return change(shot, speaks ? line.speaker : null)
    }),
  })),
})

/** Pictures in which a character is seen saying its line. */
export function markDialogueShots(storyboard: Storyboard): Storyboard {
  const people = new Set(storyboard.entities.flatMap(({ id, kind }) => (kind === 'character' ? [id] : [])))
  return withShots(storyboard, (shot, speaker) =>
    speaker && people.has(speaker) && !shot.wantsDialogue ? { ...shot, wantsDialogue: true } : shot,
  )
}

/** Comes close to whoever speaks: a small mouth can't follow a recording. */
export const frameShotsForLips = (storyboard: Storyboard): Storyboard =>
  withShots(storyboard, (shot, speaker) =>
    speaker && shot.framing !== 'close' && shot.framing !== 'detail'
      ? { ...shot, framing: 'close', framedForLips: shot.framing }
      : shot,
  )
