/*
 * Writes the finished film into the project as editor actions. The material is checked and the
 * assets are registered first, then the plan is built inside applyToProject from the project state
 * it passes in. Music is added on top of that plan unless the user's own is heard there. Summary
 * and warnings leave the callback through a shared object and become the result of the step.
 */
import { counted } from '@/common/basics'
import { editorReducer } from '@/common/editing'
import { partOf } from '@/common/plan'
import { clipEnd, clipsOfFilm, type EditorState } from '@/common/project'
import { clock } from '@/common/time'
import { layMusic } from '@/making/music'
import { buildAutoCommit } from '../commit/build'
import { checkWhole, closingWarnings, materialOf } from '../commit/material'
import { registerAssets } from '../commit/register'
import type { AutoStep } from '../deps'
import type { AutoVideoManifest, CommitSummary } from '../records'

/** A run that was killed right after it wrote the film must not write it again. */
const standsThere = (state: EditorState, { assets }: AutoVideoManifest): boolean => {
  // One shot whose medium is used by a clip of the film is enough to count the film as written.
  const used = new Set(clipsOfFilm(state).map(({ mediaId }) => mediaId))
  return Object.values(assets.shots).some(({ mediaId }) => used.has(mediaId))
}

/** Whether music of the user's is heard while the film runs. */
const hasOwnSong = ({ tracks, media }: EditorState, from: number, to: number): boolean =>
  tracks.some(
    (track) =>
      !track.muted &&
      track.clips.some((clip) => {
        // Clips with a runId come from a run and don't count as the user's. Touching is no
        // overlap: a clip that ends just where the film starts is ignored.
        const medium = media.find(({ id }) => id === clip.mediaId)
        return (
          clip.runId === undefined &&
          clip.start < to &&
          clipEnd(clip) > from &&
          partOf(clip, track, medium) === 'music'
        )
      }),
  )

/** Puts the film into the project, as it stands at that moment. */
export const commit: AutoStep = {
  id: 'commit',
  label: () => 'Wird in die Timeline übernommen',
  async run(run, deps, ctl) {
    checkWhole(run, deps)
    const { captionClips } = materialOf(run)
    if (captionClips) deps.tell({ phase: 'subtitles', status: 'done', count: captionClips.length })
    ctl.throwIfStopped()
    // Some seconds at most: whoever gave up its turn for that would wait for a whole other film.
    await deps.beforeCommit(() => deps.tell({ phase: 'commit', status: 'waiting' }))
    // The wait before this may have taken a while, so a stop is looked for again before anything
    // is written.
    ctl.throwIfStopped()
    deps.tell({ phase: 'commit', status: 'running' })
    await ctl.keep({ assets: await registerAssets(deps.projectPath, run.assets, await deps.projectState()) })
    ctl.throwIfStopped()

    // Read anew, because registerAssets has changed the assets since the first look at the
    // material.
    const made = materialOf(ctl.state())
    // applyToProject takes only actions from its callback, so the callback leaves its findings
    // here.
    const told: { summary: CommitSummary | null; warnings: string[] } = { summary: null, warnings: [] }
    await deps.applyToProject((baseState) => {
      const plan = buildAutoCommit({ ...made, baseState })
      told.summary = plan.summary
      told.warnings = plan.warnings
      // This comes after the summary is filled in, so a film that already stands is still reported
      // with its length and clips.
      if (standsThere(baseState, ctl.state())) return null
      const bed = ctl.state().music?.bed
      // The planned actions are played through on a copy of the state, so that the music is laid
      // into a project that already has the film.
      const state = bed && plan.actions.reduce(editorReducer, baseState)
      if (!bed || !state) return plan.actions
      const { startS, totalSeconds } = plan.summary
      // Asked of the state before the plan, over the stretch that the film will take.
      if (hasOwnSong(baseState, startS, startS + totalSeconds)) {
        told.warnings.push('Unter dem Film läuft deine eigene Musik; andere kommt nicht dazu.')
        return plan.actions
      }
      // The film may have become shorter than its clips.
      const clips = bed.clips
        .filter(({ start }) => start < totalSeconds)
        .map(({ start, duration, ...clip }) => ({
          ...clip,
          start: start + startS,
          duration: Math.min(duration, totalSeconds - start),
        }))
      // Bed times count from the start of the film. With a film of 20 s placed at 100 s, a clip at
      // 5 s lasting 30 s is now at 105 s and lasts 15 s.
      return [...plan.actions, ...layMusic({ ...bed, clips }, { state, track: 'Musik' }).actions]
    })
    const { summary, warnings } = told
    deps.tell({
      phase: 'commit',
      status: 'done',
      title: made.storyboard.title,
      summary: summary
        ? `${counted(summary.shotCount, 'Clip', 'Clips')}, ${clock(summary.totalSeconds)}`
        : '',
    })
    return { warnings: closingWarnings(ctl.state(), warnings), summary }
  },
}
