import { mapShots, type Shot, type Storyboard, speakerOfShot } from '@/making/script'

const withShots = (
  storyboard: Storyboard,
  change: (shot: Shot, speaker: string | null, isSeen: boolean) => Shot,
): Storyboard =>
  mapShots(storyboard, (shot, scene) => {
    const line = scene.narration.find(({ id }) => id === shot.lineId)
    const speaks = line && line.kind !== 'beat' && line.speaker && line.speaker !== 'narrator'
    const speaker = speaks ? line.speaker : null
    return change(shot, speaker, speakerOfShot(shot, scene) !== null)
  })

/** Clips that carry a character's line: a recording moves the lips of those who are seen. */
export function markDialogueShots(storyboard: Storyboard, isRecorded: boolean): Storyboard {
  const people = new Set(storyboard.entities.flatMap(({ id, kind }) => (kind === 'character' ? [id] : [])))
  return withShots(storyboard, (shot, speaker, isSeen) =>
    speaker && people.has(speaker) && (isSeen || !isRecorded) && !shot.wantsDialogue
      ? { ...shot, wantsDialogue: true }
      : shot,
  )
}

/** Nobody has to see lips in a wide picture. */
const STAYING: readonly (Shot['framing'] | undefined)[] = ['wide', 'full', 'close']

/** Comes close to whoever speaks alone, where the picture is near enough for that: a small mouth can't follow a recording. */
export const frameShotsForLips = (storyboard: Storyboard): Storyboard =>
  withShots(storyboard, (shot, speaker, isSeen) => {
    const isGroup = storyboard.entities.some(({ id, heads }) => id === speaker && heads)
    if (!isSeen || isGroup || STAYING.includes(shot.framing)) return shot
    return { ...shot, framing: 'close', framedForLips: shot.framing }
  })
