import { clipsOfFilm } from '@/common/project'
import { mediumName } from '../commit/clips'
import { soundAndWords } from '../commit/late'
import { registerAssets } from '../commit/register'
import { swapClips } from '../commit/swap'
import type { AutoStep } from '../deps'
import { plannedShots, unmadeShots } from '../facts'

/** Clips that failed when the film was made, and came later: they take the place of the pictures that stand for them. */
export const complete: AutoStep = {
  id: 'complete',
  label: () => 'Fehlende Clips werden eingesetzt',
  async run({ standIns = {} }, deps, ctl) {
    const isMade = (shotId: string) => ctl.state().assets.shots[shotId]?.kind === 'video'
    const due = Object.entries(standIns).filter(([shotId]) => isMade(shotId))
    const isWhole = async () => unmadeShots(ctl.state(), await deps.projectState()).length === 0
    // Even with nothing to swap, the phase may move to done if no shot of the film is unmade.
    if (due.length === 0) return (await isWhole()) ? { phase: 'done' } : {}
    const made = ctl.state()
    await ctl.keep({ assets: await registerAssets(deps.projectPath, made.assets, await deps.projectState()) })
    const shots = new Map(plannedShots(ctl.state()).map((shot) => [shot.id, shot]))
    await deps.applyToProject((state) => [
      ...due.flatMap(([shotId, mediaId]) => {
        // It exists, because due holds only shots that isMade has found.
        const clip = ctl.state().assets.shots[shotId]!
        const isThere = state.media.some(({ id }) => id === clip.mediaId)
        // The first action of a swap is dropped if the project already has the medium of the clip.
        return swapClips(state, mediaId, clip, mediumName(shots.get(shotId)?.action)).slice(isThere ? 1 : 0)
      }),
      ...soundAndWords(due, made, state),
    ])
    const film = new Set(clipsOfFilm(await deps.projectState()).map(({ mediaId }) => mediaId))
    // These clips are made but not in the film after the swap, so each gets a warning.
    const outside = due.filter(([shotId]) => !film.has(ctl.state().assets.shots[shotId]!.mediaId))
    const left = Object.entries(standIns).filter(([shotId]) => !isMade(shotId))
    return {
      standIns: Object.fromEntries(left),
      warnings: outside.map(
        ([shotId]) =>
          `„${mediumName(shots.get(shotId)?.action)}“ ist fertig, aber das Bild an seiner Stelle wurde inzwischen gesperrt oder gelöscht. Der Clip liegt bei den Medien.`,
      ),
      ...((await isWhole()) && { phase: 'done' }),
    }
  },
}
