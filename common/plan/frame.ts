import { actionWith } from '@/common/editing'
import { aspectRatioOf, canvasOf, sizeOfRatio } from '@/common/project'
import type { Draft, Effect } from './draft'
import { emptying } from './old'
import type { PlanLine } from './read'
import { Unfit, unreadable } from './unfit'

export function clearLine({ names: [name = ''] }: PlanLine, draft: Draft): Effect {
  const track = draft.track(name)
  if (!track) throw new Unfit('keine Spur heißt so')
  if (track.locked) throw new Unfit('die Spur oder der Clip ist gesperrt')
  const stays = !draft.mayReplace && track.clips.some(draft.isUsers)
  return {
    actions: emptying(draft, track),
    ...(stays && { kept: [track.name], note: `auf „${track.name}“ bleiben eigene Clips` }),
  }
}

/** The user's clips were made for the shape that the film has. */
export function formatLine({ rest }: PlanLine, draft: Draft): Effect {
  const aspectRatio = rest.trim()
  const [width = 0, height = 0] = /^\d{1,2}:\d{1,2}$/.test(aspectRatio)
    ? aspectRatio.split(':').map(Number)
    : []
  if (!width || !height) throw unreadable()
  if (aspectRatioOf(canvasOf(draft.state)) === aspectRatio) return {}
  if (draft.state.tracks.some(({ clips }) => clips.some(draft.isUsers)))
    throw new Unfit('auf der Timeline liegen eigene Clips')
  return { actions: [actionWith('SET_CANVAS_SETTINGS', { aspectRatio, ...sizeOfRatio(aspectRatio) })] }
}
