/*
 * Turns an order into a run that the later steps can work from. The order is read first, then its
 * reference film, and only then the brief is fitted and the engines are chosen, since each choice
 * rests on what came before it. A run that already has a storyboard skips nearly all the questions
 * to models and can leave early with the engine it has. Faults that would stop the film, such as a
 * voice source that can't be used, are thrown here, before anything is drawn or spoken.
 */
import { germanName, isScriptLanguage } from '@/common/speech'
import { isSameReference } from '@/making/generation'
import { wantsNoWords } from '@/making/script'
import { voiceSourceFault } from '@/making/voices'
import { takeInSeries } from '../chronicle/moved'
import type { AutoStep } from '../deps'
import { RunFault } from '../events'
import { factsOf, missingShots } from '../facts'
import { readLate } from '../order'
import { readDetails, withPhotosDescribed } from '../setup/details'
import { chooseImageEngine, chooseVideoEngine } from '../setup/engines'
import { wishedEpisode } from '../setup/episode'
import { fitBrief } from '../setup/form'
import { hasOwnLook } from '../setup/look'
import { readMix, readReference, withMix } from '../setup/reference'
import { hasOwnSubject, withoutStory } from '../setup/subject'
import { askJsonWith, runTransport } from '../transport'

/** A model that is asked for the first time may still be loading. */
const LOADING_MS = 10 * 60_000

/** Fits the order to what is there, and fails early where it can't be done. */
export const setup: AutoStep = {
  id: 'setup',
  label: () => 'Wird vorbereitet',
  async run(run, deps, ctl) {
    const transport = runTransport(deps, ctl)
    if (!run.storyboard && wishedEpisode(run.brief)) await takeInSeries(transport, deps, ctl)
    // With a storyboard the wording of the order no longer decides anything, and without a
    // transport nobody can read it; in both cases the brief passes through as it stands.
    const ordered =
      run.storyboard || !transport
        ? run.brief
        : await readLate(run.brief, { transport, signal: ctl.signal, withinMs: LOADING_MS }, deps.projectPath)
    const { reference, reading, language } = ordered
    if (!run.storyboard && reading?.language && !isScriptLanguage(reading.language))
      deps.tell({
        phase: 'warning',
        message: `Auf ${germanName(reading.language)} kann dieser Film nicht erzählt werden. Er entsteht auf ${germanName(language)}.`,
      })
    // A reference that was read before is compared with the one ordered now, so a repeated step
    // reuses the stored style. An order without a reference gets null, even if the run still holds
    // a style.
    const isKnown = isSameReference(run.referenceStyle?.reference, reference)
    const read = !reference ? null : isKnown ? run.referenceStyle : await readReference(reference, deps, ctl)
    const askJson = askJsonWith(transport)
    // The question is only asked when there is a look that the order could contradict. If the
    // order brings its own, only the style bible is dropped, and the rhythm of the reference stays
    // in use.
    const isOther = read?.styleBible && (await hasOwnLook(ordered.prompt, askJson))
    let referenceStyle = isOther ? { ...read!, styleBible: null } : read
    if (referenceStyle && !run.storyboard && (await hasOwnSubject(ordered, referenceStyle, askJson))) {
      referenceStyle = withoutStory(referenceStyle)
      // Goes by the style after the lines above have cut it down, so a look that was already
      // dropped isn't announced.
      const taken = referenceStyle.styleBible ? 'kommen Look und Schnitt' : 'kommt nur der Schnitt'
      const message = `Von der Vorlage ${taken}. Erzählt wird, was du bestellt hast, und nicht ihre Geschichte.`
      deps.tell({ phase: 'reference', message })
    }
    // What a written script says is settled, and nothing is read twice.
    const mix = run.mix ?? (run.storyboard ? null : await readMix(ordered, deps, ctl))
    // Stored before the work below, which can still throw, so that a repeated step finds the mix
    // and the style in the run.
    await ctl.keep({ referenceStyle, mix })
    const written = await readDetails(ordered.projectFolder, deps)
    const isNew = written && !run.storyboard
    const details = isNew ? await withPhotosDescribed(written, ordered.projectFolder!, deps) : written
    const measured = details?.cameraAndEditing.measured as typeof ordered.referenceRhythm
    // The rhythm of the reference wins over the one in the order, and that over the one measured
    // in the details; null when there is none.
    const referenceRhythm = referenceStyle?.rhythm ?? ordered.referenceRhythm ?? measured ?? null
    // Its text stands where the reference has it.
    const brief = fitBrief({ ...withMix(ordered, mix), referenceRhythm }, deps.tell)

    const ready = { ...run, brief, referenceStyle, mix, details }
    // A run that is taken up again stays with its engine; who has all clips needs none.
    if (run.storyboard && (run.engineId || missingShots(run).length === 0)) return ready
    const engine = chooseVideoEngine(ready, deps)
    // The facts depend on the engine, so the id just chosen has to be put in: the run itself
    // doesn't hold it yet.
    const { hasOwnVoice, speechInClip } = factsOf({ ...ready, engineId: engine.id })
    // Without words, or with an engine that speaks in the clip, no voice source is needed and a
    // missing key must not stop the film.
    const isSilent = speechInClip || wantsNoWords(brief)
    const fault = isSilent ? null : voiceSourceFault(brief.voiceSource, deps.hasKey)
    if (fault) throw new RunFault(fault, { faultCode: 'no-voice' })
    if (hasOwnVoice && brief.voiceId !== null)
      deps.tell({
        phase: 'warning',
        message: `${engine.name} spricht die Clips selbst: Die gewählte Stimme ist in diesem Film nicht zu hören.`,
      })
    const imageEngineId = brief.pipeline === 'simple' ? null : chooseImageEngine(brief, engine, deps)
    return { ...ready, engineId: engine.id, imageEngineId }
  },
}
