/*
 * Makes one noise for each planned shot whose script asks for it, provided that nothing else will
 * give the clip its sound. The costs and the run pick their shots with the same function, so what
 * is estimated is what gets ordered. Each noise is ordered, stored as a file and entered in the
 * run before its shot counts as done, and a noise that fails becomes a message for that shot.
 */
import { clamp, counted } from '@/common/basics'
import { isCancel } from '@/making/model'
import { failureInWords } from '@/making/world/services'
import type { AutoDeps, AutoStep } from '../deps'
import { eachClip } from '../eachClip'
import { factsOf, plannedShots, withAsset } from '../facts'
import type { AutoVideoManifest } from '../records'
import { orderPatiently } from '../services/clients'
import { withVoiceSource } from '../setup/form'

/** ElevenLabs counts noises by their seconds. */
const USD_PER_SECOND = 0.01
/**
 * A length of 0 counts as 3 seconds, and the rest is held between 0.5 and 22: a shot of 30 seconds
 * gets a noise of 22.
 */
const secondsOf = ({ quantisedSeconds }: { quantisedSeconds: number }) =>
  clamp(quantisedSeconds || 3, 0.5, 22)

/** Shots whose noise the script names and nothing else makes: neither their engine nor what listens to finished clips. */
function silentShots(run: AutoVideoManifest, { generateFoley }: Pick<AutoDeps, 'generateFoley'>) {
  const { engine } = factsOf(run)
  if (engine.nativeAudio || engine.ownSound || generateFoley) return []
  // Shots that have their noise are left out, so a resumed run orders and pays only for the rest.
  return plannedShots(run).filter(({ id, sfx }) => sfx && !run.assets.sfx[id])
}

/** Makes the noises that the script names; then the card belongs to the clips. */
export const sounds: AutoStep = {
  id: 'sounds',
  makes: 'sfx',
  label: () => 'Geräusche werden erzeugt',
  cost: (run, deps) => {
    const seconds = silentShots(run, deps).reduce((sum, shot) => sum + secondsOf(shot), 0)
    // Without a key nothing can be ordered, so nothing is charged. Shots of 4 and 30 seconds count
    // as 4 + 22 = 26 seconds, which makes 0.26 dollars.
    return run.estimate && seconds > 0 && withVoiceSource(deps, run.brief.voiceSource).tts?.soundEffect
      ? [{ what: 'Geräusche', provider: 'ElevenLabs', usd: seconds * USD_PER_SECOND }]
      : []
  },
  async run(run, all, ctl) {
    const deps = withVoiceSource(all, run.brief.voiceSource)
    const { tell, tts, persist } = deps
    const shots = silentShots(run, deps)
    const total = shots.length
    if (total > 0 && !tts?.soundEffect)
      tell({
        phase: 'warning',
        message: `${counted(total, 'Geräusch', 'Geräusche')} im Skript, aber kein ElevenLabs-Key — die Clips bleiben ohne Ton.`,
      })
    else if (total > 0) {
      await eachClip(
        shots,
        { about: { phase: 'sounds' }, tell, ctl },
        async (shot) => {
          const text = shot.sfx!
          // A function and not a promise, so that the order can be placed again after a failure.
          const make = () => tts!.soundEffect!(text, { duration: secondsOf(shot) })
          const made = await orderPatiently(make, {
            signal: ctl.signal,
            onEvent: ({ summary }) => tell({ phase: 'warning', message: summary }),
          })
          const address = URL.createObjectURL(made)
          // The address keeps the sound in memory until it is revoked, so this happens whether
          // storing worked or not.
          const { duration, ...file } = await persist(address, 'audio').finally(() =>
            URL.revokeObjectURL(address),
          )
          // A duration of 0 means that none was measured and is stored as null.
          const asset = { ...file, durationS: duration || null, text }
          await ctl.keep(withAsset('sfx', shot.id, asset))
        },
        ({ id, sfx }, error) => {
          // A cancel has to get out of the loop; turned into a message, it would look like one
          // failed noise.
          if (isCancel(error)) throw error
          return `Geräusch für ${id} („${sfx}“) fehlgeschlagen: ${failureInWords(error)}`
        },
      )
    }
    return {}
  },
}
