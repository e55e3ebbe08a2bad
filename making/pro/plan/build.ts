import type { EditorAction } from '@/common/editing'
import { lowerPlan, type PlanLowering } from '@/common/plan'
import type { EditorState, MediaItem } from '@/common/project'
import type { DrawnGraphics } from './assets'
import { frameActions } from './frame'
import { listed, reduced } from './project'
import { effectActions, type FoundSounds, musicActions } from './sounds'

/** All that a plan needs to become a film, in the project's folder already. */
export interface Prepared {
  text: string
  /** Add everything to the project's media. */
  media: readonly EditorAction[]
  sources: readonly MediaItem[]
  narration: MediaItem | null
  /** Clips of the user's may go. */
  mayReplace: boolean
}

interface Extras {
  sounds: FoundSounds
  graphics: DrawnGraphics | null
}

/** What the plan alone makes of a film. */
export function lowered(state: EditorState, { text, media, sources, narration, mayReplace }: Prepared) {
  const listing = [...listed(state, media), ...frameActions(state, sources)]
  const withMedia = reduced(state, listing)
  const lowering = lowerPlan(withMedia, text, {
    sources: sources.map(({ id }) => id),
    narration: narration?.id,
    mayReplace,
  })
  return { listing, lowering, state: reduced(withMedia, lowering.actions) }
}

interface Build {
  actions: EditorAction[]
  lowering: PlanLowering
  /** Edits without the listing of media. */
  count: number
}

/** All edits that turn a film, as it is at this moment, into what the plan and its sounds and pictures say. */
export function buildFilm(before: EditorState, prepared: Prepared, { sounds, graphics }: Extras): Build {
  const { listing, lowering, state: cut } = lowered(before, prepared)
  const actions = [...lowering.actions]
  let state = cut
  const add = (more: readonly EditorAction[]) => {
    state = reduced(state, more)
    actions.push(...more)
  }
  let unapplied = lowering.recognizedUnapplied
  if (sounds.music && lowering.musicRequest) {
    const music = musicActions(state, sounds.music, lowering)
    unapplied = music.unapplied
    add(music.actions)
  }
  add(effectActions(state, lowering.sfxRequests, sounds.effects))
  if (graphics) add(graphics.actionsFor(state))
  return {
    actions: [...listing, ...actions],
    lowering: { ...lowering, recognizedUnapplied: unapplied },
    count: actions.length,
  }
}
