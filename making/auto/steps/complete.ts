import { generateId } from '@/common/basics'
import { actionWith, type EditorAction, heldClips } from '@/common/editing'
import { clipEnd, clipsOfFilm, type EditorState } from '@/common/project'
import { scaledText } from '@/common/text'
import { mediumName } from '../commit/clips'
import { materialOf } from '../commit/material'
import { registerAssets } from '../commit/register'
import { editClipsOf, swapClips } from '../commit/swap'
import type { AutoStep } from '../deps'
import { plannedShots, unmadeShots } from '../facts'
import type { AutoAssets, AutoVideoManifest } from '../records'

/** A picture is silent; its clip is to be heard as those around it. */
function volumeBeside(state: EditorState, { shots }: AutoAssets): number {
  const made = new Set(
    Object.values(shots).flatMap(({ kind, mediaId }) => (kind === 'video' ? [mediaId] : [])),
  )
  return Number(clipsOfFilm(state).find(({ mediaId }) => made.has(mediaId ?? ''))?.props?.volume ?? 0)
}

/** What is said in clips that came later, under them: until then nobody said it. */
function captionsFor(
  due: readonly (readonly [shotId: string, standIn: string])[],
  run: AutoVideoManifest,
  { tracks }: Pick<EditorState, 'tracks'>,
): EditorAction[] {
  const { captionClips, layout } = materialOf(run)
  const track = tracks.find(({ id }) => id === run.summary?.subtitleTrackId)
  const held = heldClips(tracks)
  const size = Number(track?.clips[0]?.props?.fontSize)
  return due.flatMap(([shotId, mediaId]) => {
    const span = layout.shots.find(({ id }) => id === shotId)
    const place = tracks
      .flatMap(({ clips }) => clips)
      .find((clip) => clip.mediaId === mediaId && !held.has(clip.id))
    if (!track || !span || !place) return []
    const moved = place.start - span.startS
    return (captionClips ?? []).flatMap((caption) => {
      const clip = { ...caption, id: generateId('caption'), start: caption.start + moved }
      const isHere = caption.start >= span.startS && caption.start < span.endS
      const isTaken = track.clips.some((other) => other.start < clipEnd(clip) && clipEnd(other) > clip.start)
      if (!isHere || isTaken) return []
      const scale = size / Number(clip.props?.fontSize) || 1
      return [actionWith('ADD_CLIP_TO_TRACK', { trackId: track.id, clip: scaledText(clip, scale) })]
    })
  })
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
    await deps.applyToProject((state) => [
      ...captionsFor(due, ctl.state(), state),
      ...due.flatMap(([shotId, mediaId]) => {
        const clip = ctl.state().assets.shots[shotId]!
        const isThere = state.media.some(({ id }) => id === clip.mediaId)
        const volume = volumeBeside(state, assets)
        return [
          ...swapClips(state, mediaId, clip, mediumName(shots.get(shotId)?.action)).slice(isThere ? 1 : 0),
          ...editClipsOf(state, mediaId, ({ id, props }) =>
            props?.volume ? [] : [actionWith('UPDATE_CLIP_PROPS', { clipId: id, props: { volume } })],
          ),
        ]
      }),
    ])
    const film = new Set(clipsOfFilm(await deps.projectState()).map(({ mediaId }) => mediaId))
    const outside = due.filter(([shotId]) => !film.has(ctl.state().assets.shots[shotId]!.mediaId))
    const left = Object.entries(standIns).filter(([shotId]) => !isMade(shotId))
    return {
      standIns: Object.fromEntries(left),
      warnings: outside.map(
        ([shotId]) =>
          `„${mediumName(shots.get(shotId)?.action)}“ ist fertig, aber das Bild an seiner Stelle wurde inzwischen gesperrt oder gelöscht. Der Clip liegt bei den Medien.`,
      ),
      ...(unmadeShots(ctl.state()).length === 0 && { phase: 'done' }),
    }
  },
}
