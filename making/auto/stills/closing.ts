/*
 * Settles how the clip of each shot ends: freely, on the opening of the next shot, or on a picture
 * drawn for it. The choice is made once per shot, after its opening exists, and stored with the
 * still or as a reason in the state. An ending borrowed from the next shot starts as a mere
 * reference, because that picture isn't drawn yet; its path is filled in after all openings are
 * done.
 */
import type { Picture } from '@/common/media'
import { leadsWithTravelVerb, type PlannedShot } from '@/making/script'
import type { Brightness } from '../deps'
import { loadReferenceImage } from '../manifest'
import { staying } from '../prompts/changes'
import type { StartPicture } from '../records'
import { type DrawnStill, drawShotStill } from './draw'
import { drawingFacts, keepStillRecord } from './keep'
import { plainMemoryOf } from './seen'
import { isLaterPart, isSpeechDriven, type StillWork } from './work'

/** 0 for equal pictures, 255 for black and white; null for what can't be compared. */
function thumbDifference(a?: Brightness | null, b?: Brightness | null): number | null {
  // Thumbs that are empty or differ in size have no cells to pair, so there is no number for them.
  if (!a?.thumb.length || a.thumb.length !== b?.thumb.length) return null
  // The result is the mean distance per cell: 0 and 100 against 50 and 80 give (50 + 20) / 2 = 35.
  const other = Array.from(b.thumb)
  return (
    Array.from(a.thumb).reduce((sum, value, cell) => sum + Math.abs(value - other[cell]!), 0) / other.length
  )
}

const OPENING =
  'the opening picture of this very shot — the same people, clothes, objects and place; this is a few seconds later'

/** Whether clips can be held to a picture at their end too. */
export const canClose = ({ engine, painter }: StillWork): boolean =>
  Boolean(engine.lastFrame && painter.engine.refImages)

/** Why a shot ends wherever its clip takes it; null when a picture can hold it. */
function openEnd(shot: PlannedShot, work: StillWork): 'speech' | 'action' | null {
  // Speech is tested first, so a spoken shot that also travels is noted as speech.
  if (isSpeechDriven(shot, work)) return 'speech'
  const { language } = work.ctl.state().brief
  return leadsWithTravelVerb(shot.subjectAction || shot.action, language) ? 'action' : null
}

/** The shot whose first picture this one ends on. */
function closedByNext({ id }: PlannedShot, { planned, ctl }: StillWork): PlannedShot | null {
  const next = planned[planned.findIndex((shot) => shot.id === id) + 1]
  const isWaiting = next && ctl.state().waitingStills?.includes(next.id)
  // Borrowing needs a next shot that chains directly from this one, isn't a later part and isn't
  // waiting. A waiting shot gets its picture only after a clip, too late to end this one on. The
  // last shot has no next one and gets null.
  return next?.continuity.chainFromShotId === id && !isLaterPart(next) && !isWaiting ? next : null
}

async function draw(shot: PlannedShot, opening: Picture, work: StillWork): Promise<StartPicture['closing']> {
  const { painter, check, deps, shelf } = work
  // The opening leads the memory, with a label saying that this is the same shot a little later,
  // so that people and place are carried over.
  const memory = [{ ...opening, label: staying(OPENING, shot) }, ...(await plainMemoryOf(shot, work))]
  let drawn: DrawnStill | null = null
  for (const attempt of [0, 1]) {
    drawn = await drawShotStill(shot, work, { closing: true, memory, attempt })
    // Nothing is recorded in this case, so a repeated step tries the ending again.
    if (!drawn) return undefined
    if (!(await check.isBlank(drawn.picture))) break
    painter.warn(
      attempt === 0
        ? `Schlussbild für ${shot.id} kam schwarz zurück — noch ein Versuch.`
        : `Schlussbild für ${shot.id} passt wieder nicht — der Clip wird nur am Anfang festgehalten.`,
    )
    // Stored as a closing of its own, which keeps later runs from drawing this ending again. The
    // clip is then held at its start only.
    if (attempt === 1) return { refused: 'blank' }
  }
  // Measuring is a help and not a condition: if it fails or isn't offered, the picture is kept
  // without a distance.
  const measure = (picture: Picture) => deps.measureStill?.(picture).catch(() => null) ?? null
  const distance = thumbDifference(await measure(opening), await measure(drawn!.picture))
  const path = await shelf.save(`shot__${shot.id}__closing`, drawn!.picture)
  if (!path) return undefined
  const { prompt, references } = drawingFacts(drawn!, work)
  // A distance of 0 is stored, since it says that both pictures are equal; only null is left out.
  return { path, prompt, references, ...(distance !== null && { distance }) }
}

/** Settles what the clip of a shot ends on. */
export async function closeShot(shot: PlannedShot, work: StillWork): Promise<void> {
  const { ctl, deps } = work
  const still = ctl.state().references.stills[shot.id]
  // Any closing that is there counts as settled, including a refused one or one that still waits
  // for its path.
  if (!canClose(work) || still?.closing) return
  const reason = openEnd(shot, work)
  if (reason) return ctl.keep(({ endReasons }) => ({ endReasons: { ...endReasons, [shot.id]: reason } }))
  const next = closedByNext(shot, work)
  // Only the id is noted here, as the next shot comes later in the drawing order.
  if (next) return keepStillRecord(shot.id, { closing: { from: next.id } }, work)
  const opening = await loadReferenceImage(deps.fs, still?.path)
  // Without an opening that can be loaded there is nothing to carry on from, and the ending stays
  // unsettled.
  const closing = opening && (await draw(shot, opening, work))
  if (closing) await keepStillRecord(shot.id, { closing }, work)
}

/** Those that end on another one's first picture get it once all are drawn. */
export async function joinClosings(work: StillWork): Promise<void> {
  const { stills } = work.ctl.state().references
  for (const [id, { closing }] of Object.entries(stills)) {
    const path = closing?.from && stills[closing.from]?.path
    // Endings that have their path are passed over, so this can run again without changing them.
    // If the other shot got no picture, the reference stays open for a later run.
    if (path && !closing.path) await keepStillRecord(id, { closing: { ...closing, path } }, work)
  }
}
