/*
 * Builds a local project around the finished film of a render. The project is created aside, gets
 * the film as an asset and a timeline that shows it, then its origin and recipe, and is settled
 * among the projects as the last step. If a step after the creation fails, the half-made folder is
 * deleted and the error goes on to the caller.
 */
import {
  defaultCanvasSettings,
  sourceRange,
  type TimelineClip,
  type TimelineFile,
  type TimelineState,
  type TimelineTrack,
} from '@/common/project'
import { canvasFromRecipe, frameRateOf } from '@/common/recipe'
import { assetRegistry, projectManager, timelineManager, writeOrigin } from '@/host/projects'
import { type Import, originOf, settle } from './run'
import { writeRecipe } from './tarball'

/** The finished film as the only clip of the main track. */
function withFilm(timeline: TimelineFile, mediaId: string, duration: number): TimelineTrack[] {
  const clip: TimelineClip = {
    id: `clip_${Date.now()}_duz`,
    mediaId,
    type: 'video',
    title: 'Target 1',
    start: 0,
    duration,
    originalDuration: duration,
    ...sourceRange(0, duration),
    effects: [],
    keyframes: {},
    props: { opacity: 100, scale: 100, volume: 100 },
  }
  // The first video track gets the film in place of its clips; the other tracks stay as the new
  // project has them.
  const main = timeline.tracks.find(({ type }) => type === 'video')
  return timeline.tracks.map((track) => (track === main ? { ...track, clips: [clip] } : track))
}

/** Where the backend has no project to give, its film still becomes one. */
export async function materializeFromOutput(work: Import) {
  const { detail, name, tell } = work
  // Checked before anything is created, so there is nothing to clean up.
  if (!detail.output_url) throw new Error('Render hat kein Video (output_url fehlt).')
  tell('resolving', 'Projekt wird angelegt…')
  const { width, height, aspectRatio } = canvasFromRecipe(detail.recipe)
  const created = await projectManager.createProject(name, {
    fps: frameRateOf(detail.recipe),
    resolution: { width, height },
    sampleRate: 48_000,
    aside: true,
  })
  if (!created.success) throw new Error(created.error || 'Projekt konnte nicht angelegt werden')
  const { projectPath: folder, projectId } = created
  try {
    tell('download', 'Video wird geladen…')
    const film = await work.download(detail.output_url, `${name}.mp4`)
    tell('import', 'Video wird importiert…')
    // Moved rather than copied: the download lies in a temporary folder that goes when the import
    // ends.
    const imported = await assetRegistry.importAsset(folder, film, 'move')
    if (!imported.success) throw new Error(imported.error || 'Import fehlgeschlagen')
    const loaded = await timelineManager.loadTimeline(folder)
    if (!loaded.success) throw new Error(loaded.error)
    // The length measured at the import is used for both the clip and the project, so a film of 2
    // seconds gives 2 for each. Without a known length it is 0.
    const duration = imported.metadata.duration ?? 0
    const saved = await timelineManager.saveTimeline(
      folder,
      {
        ...(loaded.timeline as unknown as TimelineState),
        fps: frameRateOf(detail.recipe),
        projectDuration: duration,
        tracks: withFilm(loaded.timeline, imported.uuid, duration),
        canvasSettings: { ...defaultCanvasSettings(), width, height, aspectRatio },
      },
      false,
    )
    if (!saved.success) throw new Error(saved.error)
    // Written while the folder is still aside, so the project already carries its origin when it
    // takes its place. Later imports find it by that.
    await writeOrigin(folder, originOf(work, 'output'))
    await writeRecipe(folder, work)
    // Settling gives the final path, which is returned instead of `folder`.
    return { projectPath: await settle(work, folder), projectId, mode: 'output' as const }
  } catch (error) {
    // A failure to delete is swallowed so that the caller gets the error that broke the import.
    // The project at the backend stays, as deleting an unsettled folder doesn't announce it as
    // gone.
    await projectManager.deleteProject(folder, { force: true }).catch(() => {})
    throw error
  }
}
