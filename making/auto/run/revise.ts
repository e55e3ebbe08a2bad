import type { QwenTransport } from '@/making/model'
import {
  addStageContinuity,
  allShots,
  mapShots,
  reviseFlaggedScene,
  type Shot,
  type Storyboard,
} from '@/making/script'
import { plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { rewritten } from '../review/rewrite'
import { askJsonWith } from '../transport'
import { beginningAs, beginningOf } from './begins'

/** What a picture shows, so that the one a clip begins with has to be drawn anew when it changes. */
const LOOKS = ['framing', 'viewpoint', 'angle', 'light', 'others', 'lettering', 'entityIds'] as const

const lookOf = (shot: Shot, storyboard: Storyboard) =>
  JSON.stringify([LOOKS.map((look) => shot[look] ?? ''), beginningOf(shot, storyboard)])

const withShot = (storyboard: Storyboard, now: Shot) =>
  mapShots(storyboard, (shot) => (shot.id === now.id ? now : shot))

function timesOf(run: AutoVideoManifest, shotId: string) {
  const { requestedSeconds, wantedSeconds, quantisedSeconds } = plannedShots(run).find(
    ({ id }) => id === shotId,
  )!
  return { requestedSeconds, wantedSeconds, quantisedSeconds }
}

/** The script with other words in a clip, which fills its place in the film also when they are fewer. */
export function withWords(
  run: AutoVideoManifest,
  shotId: string,
  said: { lineId: string; text: string },
  words: string,
): Storyboard {
  const storyboard = run.storyboard!
  const scenes = storyboard.scenes.map((scene) => ({
    ...scene,
    narration: scene.narration.map((line) =>
      line.id === said.lineId ? { ...line, text: line.text.replace(said.text, () => words) } : line,
    ),
  }))
  const shot = allShots(storyboard).find(({ id }) => id === shotId)!
  const free = withShot({ ...storyboard, scenes }, { ...shot, lasts: undefined })
  const lasts = timesOf(run, shotId)
  const needed = timesOf({ ...run, storyboard: free }, shotId)
  return needed.quantisedSeconds > lasts.quantisedSeconds ? free : withShot(free, { ...shot, lasts })
}

/**
 * The script with a shot as somebody wants it now, and what follows from that; the clip's length stays. Null without an
 * answer.
 */
export async function withWish(
  run: AutoVideoManifest,
  shotId: string,
  wish: string,
  transport: QwenTransport | null,
): Promise<{ storyboard: Storyboard; looks: boolean } | null> {
  const storyboard = run.storyboard
  const scene = storyboard?.scenes.find(({ shots }) => shots.some(({ id }) => id === shotId))
  const shot = scene?.shots.find(({ id }) => id === shotId)
  if (!storyboard || !scene || !shot || !wish) return null
  // Of its scene the model sees this shot alone: nothing else can change.
  const alone = {
    ...scene,
    narration: scene.narration.filter(({ id }) => id === shot.lineId),
    shots: [shot],
  }
  const flags = [{ id: shotId, note: wish }]
  const changes = await reviseFlaggedScene({ transport, storyboard, scene: alone, flags })
  if (!changes) return null
  const change = changes.shots.filter(({ id }) => id === shotId)
  const [told] = rewritten(alone, { lines: [], shots: change, cut: [] }, storyboard.entities).shots
  const next = await beginningAs(wish, told!, storyboard, askJsonWith(transport)!)
  if (!next) return null
  // From another side everybody stands elsewhere in the picture.
  const staged = allShots(addStageContinuity(withShot(storyboard, next))).find(({ id }) => id === shotId)!
  const { sides, direction } = staged.continuity
  const now = { ...next, lasts: timesOf(run, shotId), continuity: { ...next.continuity, sides, direction } }
  return {
    storyboard: withShot(storyboard, now),
    looks: lookOf(now, storyboard) !== lookOf(shot, storyboard),
  }
}
