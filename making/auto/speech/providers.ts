/*
 * Finds out which voice services can speak the missing lines and installs a local one if none that
 * ranks before it works. `prepareProviders` asks through `askProviders`, walks the services in
 * order of preference and asks again after an installation, so the states it returns include what
 * was just set up. It throws a `RunFault` when there is no speech service or when all known
 * services refuse.
 */
import { messageOf } from '@/common/basics'
import {
  installNotice,
  isLocalProvider,
  type ProviderStates,
  providerLabel,
  voiceProviderOrder,
} from '@/common/voices'
import type { StepControl } from '@/making/runs'
import { firstVoicedCharacter } from '@/making/script'
import { describeProviderState, type LocalVoiceClient } from '@/making/voices'
import type { AutoDeps } from '../deps'
import { RunFault } from '../events'
import type { AutoVideoManifest } from '../records'
import { expressiveIn } from './cast'
import { lettersOf, missingLines } from './lines'

/**
 * Taken from the signature of `install`, so the two can't drift apart.
 */
type LocalEngine = Parameters<typeof LocalVoiceClient.install>[0]

/** Which services can speak the lines that are missing; empty when nobody can tell. */
export async function askProviders(run: AutoVideoManifest, { tts }: AutoDeps): Promise<ProviderStates> {
  // Letters of lines that already have a fitting recording don't count towards what a service must
  // be able to speak.
  const chars = lettersOf(missingLines(run))
  return (await tts?.preflight({ chars, language: run.brief.language }).catch(() => null)) ?? {}
}

/**
 * Reasons are strung together in one message, and some end with a mark already: `Key fehlt` gets a
 * full stop, `Key fehlt!` stays.
 */
const asSentence = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)

/** Sets up a free voice where no better one can speak, and ends the run when nobody can. */
export async function prepareProviders(
  run: AutoVideoManifest,
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<ProviderStates> {
  const { tts, tell } = deps
  if (!tts)
    throw new RunFault(
      'Keine Stimme verfügbar. Trage in den Einstellungen einen ElevenLabs-Key ein, oder richte unter „Stimmen“ eine kostenlose Stimme ein.',
      { faultCode: 'no-voice' },
    )
  let states = await askProviders(run, deps)
  const { language } = run.brief
  // One voice decides the order for all: the first character with a voice, or the narrator if
  // there is none.
  const lead = firstVoicedCharacter(run.storyboard!.entities)?.id ?? 'narrator'
  for (const provider of voiceProviderOrder({ language, expressive: expressiveIn(run)(lead), states })) {
    const state = states[provider]
    // Nothing is installed once a service that ranks higher can speak.
    if (state?.ok) break
    if (!state?.installable || !isLocalProvider(provider)) continue
    tell({ phase: 'voices', status: 'installing', provider, message: installNotice(provider, state) })
    try {
      await tts.install(provider as LocalEngine, {
        signal: ctl.signal,
        onProgress: ({ label, phase = '', fraction = null }) =>
          tell({ phase: 'voices', status: 'installing', provider, label: label ?? phase, fraction }),
      })
      // A stop during the installation ends the run here, before the services are asked again.
      ctl.throwIfStopped()
      states = await askProviders(run, deps)
      // An installation can end without an error and still leave a service that can't speak; then
      // the next one gets its turn.
      if (!states[provider]?.ok) continue
      tell({
        phase: 'voices',
        status: 'installed',
        provider,
        message: `${providerLabel(provider)} ist eingerichtet.`,
      })
      break
    } catch (error) {
      // A stop may surface as an error of the installation. It has to leave from here, or it would
      // be told as a failed setup and the loop would go on.
      ctl.throwIfStopped()
      const message = `${providerLabel(provider)} konnte nicht eingerichtet werden (${messageOf(error)}).`
      tell({ phase: 'warning', message })
    }
  }
  const known = Object.entries(states)
  // Empty states mean that nobody answered, which is no proof that nobody can speak, so the run
  // goes on.
  if (known.length > 0 && !known.some(([, { ok }]) => ok))
    throw new RunFault(
      `Keine Stimme verfügbar. ${known.map(([provider, state]) => asSentence(describeProviderState(provider, state))).join(' ')}`,
      { faultCode: 'no-voice' },
    )
  // Services that people pay for are missed when they are away; whoever had chosen one that speaks no more knows by now.
  const speaking = known.filter(([, { ok }]) => ok).map(([provider]) => providerLabel(provider))
  for (const [provider, state] of known)
    if (!state.ok && !isLocalProvider(provider) && state.faultCode !== 'gone')
      tell({
        phase: 'warning',
        message: `${describeProviderState(provider, state)} — alle Stimmen kommen von ${speaking.join(' und ')}.`,
      })
  return states
}
