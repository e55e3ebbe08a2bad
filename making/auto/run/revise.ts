import type { QwenTransport } from '@/making/model'
import { addStageContinuity, allShots, reviseFlaggedScene, type Shot, type Storyboard } from '@/making/script'
import { plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { rewritten } from '../review/rewrite'

/** What a picture shows, so that the one a clip begins with has to be drawn anew when it changes. */
const LOOKS = ['framing', 'viewpoint', 'angle', 'light', 'others', 'lettering', 'entityIds'] as const

const wornIn = ({ state }: Shot) =>
  Object.entries(state?.start ?? {}).map(([id, { wears = '' }]) => id + wears)

const looksSame = (one: Shot, other: Shot) =>
  LOOKS.every((look) => String(one[look] ?? '') === String(other[look] ?? '')) &&
  wornIn(one).join() === wornIn(other).join()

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
  const planned = plannedShots(run).find(({ id }) => id === shotId)
  const scene = storyboard?.scenes.find(({ shots }) => shots.some(({ id }) => id === shotId))
  const shot = scene?.shots.find(({ id }) => id === shotId)
  if (!storyboard || !planned || !scene || !shot || !wish) return null
  // Of its scene the model sees this shot alone: nothing else can change.
  const alone = {
    ...scene,
    narration: scene.narration.filter(({ id }) => id === shot.lineId),
    shots: [shot],
  }
  const flags = [{ id: shotId, note: wish }]
  const changes = await reviseFlaggedScene({ transport, storyboard, scene: alone, flags })
  const change = changes?.shots.find(({ id }) => id === shotId)
  if (!change) return null
  const [next] = rewritten(alone, { lines: [], shots: [change], cut: [] }, storyboard.entities).shots
  const { requestedSeconds, wantedSeconds, quantisedSeconds } = planned
  const lasts = { requestedSeconds, wantedSeconds, quantisedSeconds }
  const withShot = (now: Shot): Storyboard => ({
    ...storyboard,
    scenes: storyboard.scenes.map((one) => ({
      ...one,
      shots: one.shots.map((other) => (other.id === shotId ? now : other)),
    })),
  })
  // From another side everybody stands elsewhere in the picture.
  const staged = allShots(addStageContinuity(withShot(next!))).find(({ id }) => id === shotId)!
  const { sides, direction } = staged.continuity
  const now = { ...next!, lasts, continuity: { ...next!.continuity, sides, direction } }
  return { storyboard: withShot(now), looks: !looksSame(shot, now) }
}
