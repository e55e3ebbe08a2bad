/*
 * Finds out which voice services are ready and, where none is, sets up local ones in turn, asking
 * again after each until one can speak. The states that come back may still show nobody ready;
 * silence then turns them into a sentence for the user.
 */
import { messageOf } from '@/common/basics'
import { installNotice, isLocalProvider, type ProviderStates, voiceProviderOrder } from '@/common/voices'
import { describeProviderState, type InstallStep, type LocalEngine, type TtsService } from '@/making/voices'

interface Around {
  /** Services that the user doesn't want to pay. */
  refused: ReadonlySet<string>
  onStatus(text: string): void
  signal?: AbortSignal
}

/** Who can speak a text. Where nobody can yet, a free voice is set up. */
export async function speakingProviders(
  tts: TtsService,
  script: { chars: number; language: string },
  { refused, onStatus, signal }: Around,
): Promise<ProviderStates> {
  // A failed check counts as knowing no provider, which leads on to setting one up.
  const ask = () => tts.preflight(script).catch((): ProviderStates => ({}))
  // A refused service doesn't count, so a ready one that the user won't pay still leads to a free
  // voice.
  const isAnyReady = (known: ProviderStates) =>
    Object.entries(known).some(([provider, { ok }]) => ok && !refused.has(provider))
  let states = await ask()
  for (const provider of isAnyReady(states) ? [] : voiceProviderOrder({ ...script, states })) {
    if (!isLocalProvider(provider)) continue
    signal?.throwIfAborted()
    const name = installNotice(provider, states[provider])
    onStatus(name)
    // 0.42 shows as "(42 %)"; a fraction of 0 or none shows the bare notice.
    const onProgress = ({ fraction }: InstallStep) =>
      onStatus(fraction ? `${name} (${Math.round(fraction * 100)} %)` : name)
    // A failure becomes text instead of an exception, so the next provider gets its turn.
    const failure = await tts
      .install(provider as LocalEngine, { onProgress, signal })
      .then(() => '', messageOf)
    signal?.throwIfAborted()
    if (failure) console.warn(`[narration] ${provider} was not set up:`, failure)
    states = await ask()
    if (isAnyReady(states)) break
  }
  return states
}

/** Why nobody can speak, and what helps. */
export function silence(states: ProviderStates): string {
  const reasons = Object.entries(states)
    .filter(([, { ok }]) => !ok)
    .map(([provider, state]) => describeProviderState(provider, state).replace(/\.$/, ''))
  const known = reasons.length > 0 ? ` (${reasons.join('; ')})` : ''
  return `kein Anbieter ist bereit${known}. Unter „Stimmen“ lässt sich eine kostenlose Stimme einrichten.`
}
