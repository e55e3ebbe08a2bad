/*
 * Draws the pictures that clips start from and, where the engine allows it, those they end on.
 * Shots whose picture depends on a finished clip are set aside and marked first; the others are
 * drawn in film order, each opening before its closing. Endings borrowed from a following shot are
 * filled in last, when that shot has its picture. If nothing at all could be drawn, the run stops
 * with a fault, and a flag in the state tells the next attempt whether the sheets have to be made
 * first.
 */
import type { AutoDeps, AutoStep } from '../deps'
import { RunFault } from '../events'
import { factsOf, missingShots, plannedShots } from '../facts'
import { releaseEngines, withCard } from '../room'
import { canClose, closeShot, joinClosings } from '../stills/closing'
import { openShot } from '../stills/opening'
import { type StillWork, startStills, waitsForClip } from '../stills/work'

/** Without any picture the film is not what was ordered. */
async function noPictures(what: string, { painter, ctl }: StillWork): Promise<RunFault> {
  await painter.startOver()
  // Without any pack the next attempt would fail in the same way. The flag makes this step go back
  // to the sheets when it is run again.
  await ctl.keep(({ references }) => ({ lacksSheets: Object.keys(references.packs).length === 0 }))
  const { engine, tried, lastWarning } = painter
  const who = tried.length > 1 ? `versucht: ${tried.join(', ')}` : engine.name
  return new RunFault(
    `Kein einziges ${what} konnte gezeichnet werden (${who}) — ${what === 'Startbild' ? 'ohne sie entsteht jeder Clip nur aus Text und Figuren sehen in jedem Clip anders aus.' : 'ohne sie sehen Figuren in jedem Clip anders aus.'}${lastWarning ? ` Zuletzt: ${lastWarning}` : ''}`,
    {
      faultCode: 'no-keyframes',
      engineId: engine.id,
      engineName: engine.name,
      engineIsLocal: engine.local,
      alternative: null,
    },
  )
}

/**
 * No path, no file system or a failed look all count as not there, so the picture is drawn again.
 */
const isThere = async (path: string | undefined, { fs }: Pick<AutoDeps, 'fs'>) =>
  Boolean(path && (await fs?.exists(path).catch(() => false)))

/** Draws what each clip begins with, and what it ends on where its engine can be held to that. */
async function drawStills(work: StillWork): Promise<void> {
  const { deps, ctl, planned, check } = work
  let hasDrawn = false
  // First all that wait, since a shot may end on the picture of the next one.
  const waiting = planned.filter((shot) => waitsForClip(shot, work)).map(({ id }) => id)
  // Gives the waiting shots a reason for their missing end picture, but only where clips could
  // have one at all.
  const later = canClose(work) ? waiting.map((id) => [id, 'later'] as const) : []
  // Has to be stored before the loop, since closing a shot looks up whether the next one is
  // waiting.
  await ctl.keep({ waitingStills: waiting, endReasons: Object.fromEntries(later) })
  // A clip that another engine has made needs none any more.
  const { shots } = ctl.state().assets
  const now = planned.filter(({ id }) => !waiting.includes(id) && !shots[id])
  const tell = (done: number) => deps.tell({ phase: 'keyframes', status: 'running', done, total: now.length })
  tell(0)
  for (const [index, shot] of now.entries()) {
    ctl.throwIfStopped()
    // Read from the state in each round, because the pictures drawn in this loop are entered
    // there.
    const still = ctl.state().references.stills[shot.id]
    if (still?.standIn || !(await isThere(still?.path, deps)))
      hasDrawn = (await openShot(shot, work, { hasDrawn })) || hasDrawn
    // Also for shots whose opening was there already, as an interrupted run may have left them
    // without an ending.
    await closeShot(shot, work)
    tell(index + 1)
  }
  await joinClosings(work)
  await check.close()
}

/** Draws the picture that each clip begins with, after everybody's sheets. */
export const stills: AutoStep = {
  id: 'stills',
  label: () => 'Startbilder werden gezeichnet',
  cost(run) {
    const { imageEngine, startFramesPerShot } = factsOf(run)
    if (!run.estimate || !imageEngine?.costPerImageUsd || !startFramesPerShot) return []
    // Counts by the stored path: of 8 missing clips with 3 openings present, 5 are charged.
    const left = missingShots(run).filter(({ id }) => !run.references.stills[id]?.path)
    const usd = left.length * imageEngine.costPerImageUsd
    return usd > 0 ? [{ what: 'Startbilder', provider: imageEngine.name, usd }] : []
  },
  async run(run, deps, ctl) {
    const { startImages, startFramesPerShot, imageEngine } = factsOf(run)
    if (!startImages || !deps.drawPicture || missingShots(run).length === 0) return {}
    if (run.lacksSheets) {
      // The flag is cleared before going back, or the two steps would send the run to and fro. The
      // approval of the sheets is withdrawn because they are made anew.
      await ctl.keep(({ approved }) => ({ lacksSheets: false, approved: { ...approved, sheets: false } }))
      ctl.goBackTo('sheets')
      return {}
    }
    const work = startStills(deps, ctl)
    // Such an engine takes sheets but no opening for each shot, so it is enough that at least one
    // pack exists.
    if (!startFramesPerShot) {
      if (Object.keys(run.references.packs).length === 0) throw await noPictures('Figurenblatt', work)
      return { keyframesDrawn: 0 }
    }
    await releaseEngines(deps, ctl, { chatModel: true, keepComfy: true, needsRoom: imageEngine!.local })
    await withCard(deps, () => drawStills(work))
    // Counts records with a path, including pictures from earlier runs. With 10 shots, 2 of them
    // waiting, the total below is 8.
    const keyframesDrawn = Object.values(ctl.state().references.stills).filter(({ path }) => path).length
    // Those that wait for a clip are drawn with the clips.
    const total = plannedShots(run).length - (ctl.state().waitingStills?.length ?? 0)
    deps.tell({ phase: 'keyframes', status: 'done', done: keyframesDrawn, total })
    if (keyframesDrawn === 0) throw await noPictures('Startbild', work)
    return { keyframesDrawn }
  },
}
