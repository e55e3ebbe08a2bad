import { actionWith } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { mediumName } from '../commit/clips'
import { registerAssets } from '../commit/register'
import { swapClips } from '../commit/swap'
import type { AutoStep } from '../deps'
import { plannedShots, unmadeShots } from '../facts'
import type { AutoAssets } from '../records'

const clipsOf = ({ tracks }: Pick<EditorState, 'tracks'>) => tracks.flatMap(({ clips }) => clips)

/** A picture is silent; its clip is to be heard as those around it. */
function volumeBeside(state: Pick<EditorState, 'tracks'>, { shots }: AutoAssets): number {
  const made = new Set(
    Object.values(shots).flatMap(({ kind, mediaId }) => (kind === 'video' ? [mediaId] : [])),
  )
  return Number(clipsOf(state).find(({ mediaId }) => made.has(mediaId ?? ''))?.props?.volume ?? 0)
}

/** Clips that failed when the film was made, and came later: they take the place of the pictures that stand for them. */
export const complete: AutoStep = {
  id: 'complete',
  label: () => 'Fehlende Clips werden eingesetzt',
  async run({ standIns = {} }, deps, ctl) {
    const isMade = (shotId: string) => ctl.state().assets.shots[shotId]?.kind === 'video'
    const due = Object.entries(standIns).filter(([shotId]) => isMade(shotId))
    if (due.length === 0) return {}
    const { assets } = ctl.state()
    await ctl.keep({ assets: await registerAssets(deps.projectPath, assets, await deps.projectState()) })
    const shots = new Map(plannedShots(ctl.state()).map((shot) => [shot.id, shot]))
    await deps.applyToProject((state) =>
      due.flatMap(([shotId, mediaId]) => {
        const clip = ctl.state().assets.shots[shotId]!
        const isThere = state.media.some(({ id }) => id === clip.mediaId)
        const volume = volumeBeside(state, assets)
        const silent = clipsOf(state).filter((one) => one.mediaId === mediaId && !one.props?.volume)
        return [
          ...swapClips(state, mediaId, clip, mediumName(shots.get(shotId)?.action)).slice(isThere ? 1 : 0),
          ...silent.map(({ id }) => actionWith('UPDATE_CLIP_PROPS', { clipId: id, props: { volume } })),
        ]
      }),
    )
    const left = Object.entries(standIns).filter(([shotId]) => !isMade(shotId))
    return {
      standIns: Object.fromEntries(left),
      ...(unmadeShots(ctl.state()).length === 0 && { phase: 'done' }),
    }
  },
}
