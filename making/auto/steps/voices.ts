/*
 * Asks the providers for their state and casts the film from those that can speak. It makes no
 * recordings, and it warns when a provider that was wished for or cast before is gone, naming the
 * one that speaks instead.
 */
import { providerLabel } from '@/common/voices'
import { describeProviderState } from '@/making/voices'
import type { AutoStep } from '../deps'
import { withVoiceSource } from '../setup/form'
import { castFilm } from '../speech/cast'
import { missingLines } from '../speech/lines'
import { withoutLostCopies } from '../speech/lostCopies'
import { askProviders } from '../speech/providers'

/** Finds out who can speak, so that the costs are known before anything is made. */
export const voices: AutoStep = {
  id: 'voices',
  label: () => 'Stimmen werden besetzt',
  async run(run, all) {
    // With all lines spoken, the voices must stay as they are, so nothing is cast again.
    if (missingLines(run).length === 0 || !all.tts) return {}
    const deps = withVoiceSource(all, run.brief.voiceSource)
    const voiceProviders = await askProviders(run, deps)
    const known = await withoutLostCopies(run, deps)
    // The cleaned-up copies and the fresh provider states replace those of the run, so that no
    // lost voice is cast.
    const cast = castFilm({ ...run, ...known, voiceProviders }, deps, new Set())
    const chosen = [
      run.brief.voiceProvider,
      ...Object.values(run.voices ?? {}).map(({ provider }) => provider),
    ]
    const speaking = providerLabel(cast.narrator?.provider ?? '')
    for (const [provider, state] of Object.entries(voiceProviders))
      if (state.faultCode === 'gone' && chosen.includes(provider))
        deps.tell({
          phase: 'warning',
          message: `${describeProviderState(provider, state).replace(/\.$/, '')} — sonst spricht ${speaking}.`,
        })
    return { ...known, voiceProviders, voices: cast }
  },
}
