/*
 * Finds the leftover plan lines that ask for a clip type on the bed just placed, and answers them
 * with actions that mark its clip as music. Lines that are answered leave the unapplied list; the
 * others are handed back.
 */
import { type EditorAction, soundTypeActions } from '@/common/editing'
import { allNamed, readPlan } from '@/common/plan'
import type { TimelineClip } from '@/common/project'

const firstClipOf = (actions: readonly EditorAction[]): TimelineClip | undefined => {
  const adding = actions.find(({ type }) => type === 'ADD_CLIP_TO_TRACK')
  return (adding as { payload?: { clip?: TimelineClip } } | undefined)?.payload?.clip
}

/** Marks a placed bed as music, so that it gives way to speech, where a plan asks for it. */
export function musicTypeActions(
  actions: readonly EditorAction[],
  clipName: string | undefined,
  unapplied: readonly string[],
): { actions: EditorAction[]; unapplied: string[] } {
  const others = unapplied.filter((line) => {
    const [read] = readPlan(line)
    return (
      read?.kind !== 'Clip-Typ' || allNamed(read.names, (name) => name, clipName || 'Music 1').length === 0
    )
  })
  const clip = firstClipOf(actions)
  // An equal count means that no line was about this bed. Without a clip even a matching line
  // stays unapplied, since nothing was there to mark.
  if (!clip || others.length === unapplied.length) return { actions: [], unapplied: [...unapplied] }
  return { actions: soundTypeActions([clip], 'music'), unapplied: others }
}
