import type { AutoStep } from '../deps'
import { withVoiceSource } from '../setup/form'
import { castFilm } from '../speech/cast'
import { missingLines } from '../speech/lines'
import { askProviders } from '../speech/providers'

/** Finds out who can speak, so that the costs are known before anything is made. */
export const voices: AutoStep = {
  id: 'voices',
  label: () => 'Stimmen werden besetzt',
  async run(run, all) {
    if (missingLines(run).length === 0 || !all.tts) return {}
    const deps = withVoiceSource(all, run.brief.voiceSource)
    const voiceProviders = await askProviders(run, deps)
    return { voiceProviders, voices: castFilm({ ...run, voiceProviders }, deps, new Set()) }
  },
}
