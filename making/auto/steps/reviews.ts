import type { AutoStep } from '../deps'
import { factsOf } from '../facts'
import { askForReview, isToReview, release } from '../review/ask'
import { tellInGerman } from '../review/inGerman'
import { sampleCosts, speakSamples } from '../review/samples'
import { joinSketches } from '../review/scenes'
import { applyScriptNotes } from '../review/scriptAnswer'
import { scriptItems } from '../review/scriptItems'
import { sheetItems } from '../review/sheetItems'
import { applyDeletions, applySheetNotes, forgetOldVoices } from '../review/sheetsAnswer'

const SCRIPT_INTRO =
  'Jeder Satz und jedes Bild der Folge, dazu die grobe 3D-Skizze jeder Szene. Markiere Sätze, Bilder oder Szenen, die nicht stimmen, und schreib dazu, was anders sein soll.'

/** Where a run was stopped while it followed an answer, the user is asked again once all fits together. */
const wholeAgain = (review: AutoStep): AutoStep => ({
  ...review,
  async run(run, deps, ctl) {
    if (!run.isHalfRevised) return { ...(await review.run(run, deps, ctl)), isHalfRevised: false }
    const message =
      'Der Film wurde gestoppt, während deine Anmerkungen umgesetzt wurden. Sieh bei der Freigabe nach, ob noch eine fehlt.'
    deps.tell({ phase: 'warning', message })
    ctl.goBackTo('speech')
    return { isHalfRevised: false }
  },
})

/** Shows everybody, everything and every place, until the user releases them. */
export const reviewSheets = wholeAgain({
  id: 'review-sheets',
  label: () => 'Wartet auf deine Freigabe',
  cost: (run, deps) => (run.estimate && isToReview(run, deps, 'sheets') ? sampleCosts(run) : []),
  async run(run, deps, ctl) {
    if (!isToReview(run, deps, 'sheets')) return {}
    await speakSamples(deps, ctl)
    const shown = {
      stage: 'sheets' as const,
      title: 'Schritt 1 von 2: Figuren-, Objekt- und Ortsbögen',
      intro: `Jeder Bogen zeigt eine Figur, einen Gegenstand oder einen Ort aus mehreren Blickwinkeln${factsOf(run).speechInClip ? '' : ', sprechende Figuren mit einer Hörprobe ihrer Stimme'}. Markiere, was nicht stimmt, und schreib dazu, was falsch ist — nur diese Bögen werden neu gemacht.`,
      items: sheetItems(ctl.state()),
    }
    const { answer, isReleased } = await askForReview(shown, deps, ctl)
    const isShorter = await applyDeletions(answer, deps, ctl)
    if (isReleased) {
      await release('sheets', deps, ctl)
      // Other words, or other voices, have to be recorded.
      const isSpokenAnew = await forgetOldVoices(ctl)
      if (isShorter || isSpokenAnew) ctl.goBackTo('speech')
      return {}
    }
    const { sheets, voices, hasNew } = await applySheetNotes(answer, deps, ctl)
    const count = sheets.length + voices.length
    deps.tell({ phase: 'review', stage: 'sheets', status: 'running', count })
    ctl.goBackTo(isShorter ? 'speech' : sheets.length > 0 || hasNew ? 'sheets' : 'review-sheets')
    return {}
  },
})

/** Shows what happens in the film, in words and as grey models, until the user releases it. */
export const reviewScript = wholeAgain({
  id: 'review-script',
  label: () => 'Wartet auf deine Freigabe',
  async run(run, deps, ctl) {
    if (!isToReview(run, deps, 'script')) return {}
    await joinSketches(deps, ctl)
    await tellInGerman(deps, ctl)
    const shown = {
      stage: 'script' as const,
      title: 'Schritt 2 von 2: Was passiert — Drehbuch und 3D-Skizze',
      intro: SCRIPT_INTRO,
      items: scriptItems(ctl.state()),
    }
    const { answer, isReleased } = await askForReview(shown, deps, ctl)
    if (isReleased) {
      await release('script', deps, ctl)
      return {}
    }
    const count = answer.flags.length
    deps.tell({ phase: 'review', stage: 'script', status: 'running', count })
    const { hasNewWords } = await applyScriptNotes(answer, deps, ctl)
    ctl.goBackTo(hasNewWords ? 'speech' : 'rooms')
    return {}
  },
})
