/*
 * Gets every line of the script spoken and then fits the shots to the recordings. Providers are
 * asked and voices cast before anything is spoken, and lines that fail get a second round with
 * other voices, then the offer of a paid service. The state of the run is shared by all helpers
 * and changes with each of them, so what is missing is asked afresh each time. The step can send
 * the run back to itself when the costs change, or to the plan when the length has to be fitted.
 */
import { stoppable } from '@/making/model'
import { assignShotJoins, splitLongLineShots, timeBudgetOf } from '@/making/script'
import type { AutoStep } from '../deps'
import { RunFault } from '../events'
import { factsOf, lineSeconds, plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines } from '../room'
import { withVoiceSource } from '../setup/form'
import { castFilm } from '../speech/cast'
import { checkRecordings } from '../speech/check'
import { copyVoices, sampleVoices, tellOtherVoices } from '../speech/copied'
import { designVoices } from '../speech/design'
import { fitLength } from '../speech/length'
import { linesToSpeak, missingLines, speechCosts } from '../speech/lines'
import { markDialogueShots } from '../speech/lips'
import { prepareProviders } from '../speech/providers'
import { createSpeakers } from '../speech/speak'

/** Pictures as long as the words that are heard over them. */
function fitShots(run: AutoVideoManifest): AutoVideoManifest['storyboard'] {
  const { engine, seamless, speechInClip } = factsOf(run)
  const measuredLineSeconds = lineSeconds(run)
  let storyboard = run.storyboard!
  // Without measured lines there is nothing to fit, and the shots keep their planned lengths.
  if (Object.keys(measuredLineSeconds).length > 0) {
    const { language } = run.brief
    const made = run.assets.shots
    const split = splitLongLineShots(storyboard, { engine, language, measuredLineSeconds, made })
    // Splitting makes new neighbours, so the joins can only be settled afterwards.
    storyboard = assignShotJoins(split.storyboard, { cuts: !seamless })
  }
  return speechInClip || engine.audioDriven ? markDialogueShots(storyboard, !speechInClip) : storyboard
}

/** The shots that all later steps go by, and what their seconds are spent on. */
function settled(run: AutoVideoManifest): Pick<AutoVideoManifest, 'storyboard' | 'lengthPlan'> {
  const storyboard = fitShots(run)!
  const { language, targetSeconds } = run.brief
  const timing = { language, targetSeconds, measuredLineSeconds: lineSeconds(run) }
  // The budget is counted on the fitted shots; those still in the run would give the old seconds.
  return { storyboard, lengthPlan: timeBudgetOf(plannedShots({ ...run, storyboard }), storyboard, timing) }
}

const usdOf = (run: AutoVideoManifest) => speechCosts(run).reduce((sum, { usd }) => sum + usd, 0)

/** Speaks what the script says; what was spoken before stays. */
export const speech: AutoStep = {
  id: 'speech',
  makes: 'lines',
  label: () => 'Sprachaufnahme',
  cost: speechCosts,
  async run(run, all, ctl) {
    const deps = withVoiceSource(all, run.brief.voiceSource)
    // Stands before the early return, so it also happens in a film without lines to speak.
    await sampleVoices(deps, ctl)
    if (linesToSpeak(run).length === 0) return settled(run)
    // Reads the current state at each call. A list taken once would still name lines that have
    // been spoken since.
    const isMissing = () => missingLines(ctl.state())
    let reasons: Record<string, string> = {}
    if (isMissing().length > 0) {
      const voiceProviders = await prepareProviders(run, deps, ctl)
      await ctl.keep((state) => ({
        voiceProviders,
        voices: castFilm({ ...state, voiceProviders }, deps, new Set()),
      }))
      // Other services may be there than when the costs were agreed to.
      if (usdOf(ctl.state()) > usdOf(run)) {
        // If 0.20 was agreed to and the new cast costs 0.50, the step starts over before a line is
        // spoken. Equal or lower costs go on.
        ctl.goBackTo('speech')
        return {}
      }
      if (Object.values(voiceProviders).some(({ ok, local }) => ok && local))
        await releaseEngines(deps, ctl, { chatModel: true })
      await copyVoices(deps, ctl)
      await designVoices(deps, ctl)
      // Cast once more, because copying and designing may have added voices that the first cast
      // couldn't choose.
      await ctl.keep((state) => ({ voices: castFilm(state, deps, new Set()) }))
    }
    const speakers = createSpeakers(deps, ctl)
    reasons = await speakers.speak(isMissing())
    // The second round runs only if the recast changed something, and only for the lines that are
    // still missing.
    if (isMissing().length > 0 && (await speakers.recast(isMissing(), reasons)))
      reasons = await speakers.speak(isMissing())
    if (isMissing().length > 0 && (await speakers.offerPaid())) {
      ctl.goBackTo('speech')
      return {}
    }
    // Stops only when not a single line exists. There is at least one to speak here, so this can't
    // hold for zero lines; with 2 of 12 missing the film goes on.
    if (isMissing().length === linesToSpeak(ctl.state()).length)
      throw new RunFault(
        `Keine einzige Zeile wurde vertont — ohne Stimme gibt es kein Video. ${[...new Set(Object.values(reasons))].slice(0, 3).join(' | ') || 'Kein Sprachanbieter hat geantwortet.'}`,
        { faultCode: 'no-voice' },
      )
    await checkRecordings(speakers, deps, ctl, reasons)
    const total = linesToSpeak(ctl.state()).length
    tellOtherVoices(ctl.state(), deps)
    // Reports what is there after the check, for example 10 of 12 when two lines are still
    // missing.
    deps.tell({ phase: 'tts', status: 'done', done: total - isMissing().length, total })

    // Changing the length needs a chat model; without one the film stays as long as it was spoken.
    if (deps.qwen && (await fitLength(stoppable(deps.qwen, ctl.signal), deps, ctl))) ctl.goBackTo('plan')
    return settled(ctl.state())
  },
}
