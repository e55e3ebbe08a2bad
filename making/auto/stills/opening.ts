import { type PlannedShot, placeIdOf, referenceFrameForPlace, topSceneFrames } from '@/making/script'
import { loadReferenceImage } from '../manifest'
import { releaseEngines } from '../room'
import { drawStartFrame } from './attempts'
import type { DrawnStill } from './draw'
import { drawingFacts, keepStill, keepStillRecord } from './keep'
import { chainedFrom, isLaterPart, type StillWork } from './work'

/** Draws the first picture of a shot with whichever engine gives one. */
async function drawSomehow(
  shot: PlannedShot,
  work: StillWork,
  { hasDrawn }: { hasDrawn: boolean },
): Promise<DrawnStill | null> {
  const { painter, deps, ctl } = work
  let still = await drawStartFrame(shot, work)
  if (still) return still
  if (painter.engine.local && hasDrawn) {
    // It could draw before: something else may have taken the card.
    await releaseEngines(deps, ctl, { chatModel: true, keepComfy: true })
    return drawStartFrame(shot, work)
  }
  // Goes on through the engines until one gives a picture or `switchEngine` has no further one to
  // offer.
  while (!still && (await painter.switchEngine())) still = await drawStartFrame(shot, work)
  return still
}

/**
 * Another picture that a clip can begin with: of the same scene, of the shot before, of the reference film. `what` is
 * for the user.
 */
async function standInFor(shot: PlannedShot, work: StillWork) {
  const { ctl, deps, planned } = work
  const { references, storyboard, referenceStyle, brief } = ctl.state()
  const sameScene = planned.filter(({ id, sceneId }) => id !== shot.id && sceneId === shot.sceneId)
  const at = planned.findIndex(({ id }) => id === shot.id)
  const earlier = planned.slice(0, at).toReversed()
  // Shots of the same scene come first, later ones included, then all earlier shots from the
  // nearest back. With 1 and 2 in one scene and 3 and 4 in the next, shot 3 tries 4, 2, 1.
  for (const other of [...sameScene, ...earlier]) {
    const picture = await loadReferenceImage(deps.fs, references.stills[other.id]?.path)
    if (picture) return { picture, from: `still:${other.id}`, what: `dem Bild von ${other.id}` }
  }
  const story = referenceStyle?.story
  const film = brief.reference?.sourcePath
  if (!story || !film || !deps.extractFrameAt) return null
  const placeId = placeIdOf(shot, storyboard!)
  const place = storyboard!.entities.find(({ id }) => id === placeId)
  // A frame that shows the place of the shot is preferred; without one the top scene frame of the
  // film has to do.
  const frame = (place && referenceFrameForPlace(story, place)) ?? topSceneFrames(story, 1)[0]
  const picture =
    frame && (await deps.extractFrameAt(film, frame.t, { fit: work.frameSize }).catch(() => null))
  return picture ? { picture, from: `reference:${frame!.t}`, what: 'einem Bild der Vorlage' } : null
}

/** Finds the picture that the clip of a shot begins with. Answers whether one was drawn. */
export async function openShot(
  shot: PlannedShot,
  work: StillWork,
  known: { hasDrawn: boolean },
): Promise<boolean> {
  const { ctl, painter } = work
  if (isLaterPart(shot)) {
    const path = ctl.state().references.stills[shot.partOf ?? chainedFrom(shot, work)?.id ?? '']?.path
    // Only the path is taken over, as this part had no drawing of its own: no prompt and no
    // engine.
    if (path) await keepStillRecord(shot.id, { path }, work)
    return false
  }
  const still = await drawSomehow(shot, work, known)
  if (still) {
    await keepStill(shot.id, still.picture, drawingFacts(still, work), work)
    return true
  }
  // Read before the warning below is given, because the record, that warning and the failure
  // should all carry the reason why drawing failed.
  const reason = painter.lastWarning
  const standIn = await standInFor(shot, work)
  if (standIn) {
    await keepStill(shot.id, standIn.picture, { standIn: standIn.from, reason: reason ?? undefined }, work)
    painter.warn(
      `Standbild für ${shot.id} nicht gezeichnet (${reason ?? 'unbekannt'}) — der Clip beginnt auf ${standIn.what}.`,
    )
  }
  const failure = {
    shotId: shot.id,
    stage: 'still' as const,
    error: reason ?? 'nicht gezeichnet',
    standIn: standIn?.from,
  }
  await ctl.keep(({ failures }) => ({ failures: [...failures, failure] }))
  return false
}
