/*
 * Lets a device that works against a PC choose which models run on its own graphics card. The
 * saved switches are read from the desktop bridge into state, and every change goes back through
 * one function whose answer replaces that state. Beside this, a check of the local Ollama and
 * ComfyUI servers runs while a switch is on, and its result is turned into the warnings under the
 * switches.
 */
import { useState } from 'react'
import { inWords } from '@/common/reasons'
import type { DesktopApi } from '@/host/bridge'
import { useLoaded, useReturns } from '@/ui/shell/kit'
import { SectionTitle, ToggleSettingRow } from './rows'
import { ValueField } from './ValueField'

type Remote = DesktopApi['remote']
type Engines = NonNullable<ReturnType<Remote['localEngines']>>
type Check = Awaited<ReturnType<Remote['checkLocalEngines']>>

/**
 * Lies beneath whatever the bridge has saved, so missing fields, or nothing saved at all, still
 * give a full set of values.
 */
const ALL_OFF: Engines = { duz: false, image: false, video: false, comfyUrl: '' }
const OLLAMA = 'https://ollama.com'

const SWITCHES = [
  {
    key: 'duz',
    label: 'Schnittmodell (DUZ)',
    description: 'Braucht Ollama mit dem Schnittmodell auf diesem Gerät',
  },
  { key: 'image', label: 'Bildmodell', description: 'Braucht ComfyUI mit den Bildmodellen auf diesem Gerät' },
  {
    key: 'video',
    label: 'Videomodell',
    description: 'Braucht ComfyUI mit den Videomodellen auf diesem Gerät',
  },
] as const

/** What keeps the chosen models from running. */
export function engineWarnings(engines: Engines, check?: Check | null): string[] {
  // Without a result, because it is still loading, failed or was not asked for, nothing is claimed
  // about the servers.
  if (!check) return []
  const { ollama, comfy } = check
  const warnings: string[] = []
  // Installed names may carry a tag. With „schnitt“ wanted, „schnitt“ and „schnitt:7b“ count, but
  // „schnitter“ does not, because the colon belongs to the prefix.
  const hasModel = ollama.models.some(
    (name) => name === ollama.wanted || name.startsWith(`${ollama.wanted}:`),
  )
  // A server that is down hides the hint about a missing model, so Ollama gives one warning at
  // most.
  if (engines.duz && !ollama.running) warnings.push(`Ollama läuft auf diesem Computer nicht (${OLLAMA}).`)
  else if (engines.duz && !hasModel)
    warnings.push(`Das Schnittmodell fehlt in Ollama: „ollama pull ${ollama.wanted}“.`)
  if ((engines.image || engines.video) && !comfy.running)
    warnings.push(`ComfyUI antwortet nicht unter ${comfy.url}.`)
  return warnings
}

/** Only for a copy on another device, which works against a PC. */
export function LocalEnginesSection() {
  const remote = globalThis.desktopApi?.remote
  // The hooks live in EngineSwitches, so leaving early here cannot change their order.
  if (!remote?.config || remote.config.jobRunner) return null
  return <EngineSwitches remote={remote} />
}

function EngineSwitches({ remote }: { remote: Remote }) {
  // Kept as a function because it is read twice: for the first state, and again when a change was
  // refused.
  const saved = (): Engines => ({ ...ALL_OFF, ...remote.localEngines() })
  const [engines, setEngines] = useState(saved)
  const [note, setNote] = useState('')
  const anyOn = engines.duz || engines.image || engines.video

  // The key holds what the question depends on: whether anything is on, and the address. Going
  // from image to video needs no new check, since engineWarnings picks by the current switches. A
  // failed check becomes null and so gives no warning.
  const check = useLoaded(
    async () => (anyOn ? remote.checkLocalEngines().catch(() => null) : null),
    `${anyOn} ${engines.comfyUrl}`,
    useReturns(),
  )

  // Throws when the bridge refuses. The address field hands this promise on to ValueField, while
  // turn catches the error itself.
  const change = async (next: Partial<Engines>) => {
    const answer = await remote.setLocalEngines(next)
    if (!answer.ok) throw new Error(answer.error ?? 'Konnte nicht gespeichert werden.')
    setEngines(answer.engines)
    // Only a change that touches the DUZ switch can need a restart; any other successful change
    // clears the note.
    const needsRestart = next.duz !== undefined && !answer.duzRestarted
    setNote(needsRestart ? 'Gilt für das Schnittmodell nach dem nächsten Start der App.' : '')
  }
  const turn = async (next: Partial<Engines>) => {
    // The switch moves at once and does not wait for the bridge; a failure below puts the saved
    // values back.
    setEngines((known) => ({ ...known, ...next }))
    await change(next).catch((error) => {
      // A refused switch must not look as if it counted.
      setEngines(saved)
      setNote(inWords(error))
    })
  }

  return (
    <>
      <SectionTitle>GPU dieses Geräts verwenden</SectionTitle>
      <p className="text-xs text-muted">
        Der PC macht immer den ganzen Lauf und schickt das fertige Projekt. An: das gewählte Modell rechnet
        dabei auf der Grafikkarte dieses Geräts. Analyse (VDM2) und Gemma laufen immer auf dem PC.
      </p>
      {SWITCHES.map(({ key, ...row }) => (
        <ToggleSettingRow
          key={key}
          {...row}
          value={engines[key]}
          onChange={(on) => void turn({ [key]: on })}
        />
      ))}
      {(engines.image || engines.video) && (
        <ValueField
          label="Adresse von ComfyUI auf diesem Gerät"
          placeholder="http://127.0.0.1:8188"
          value={engines.comfyUrl}
          onSave={(comfyUrl) => change({ comfyUrl })}
        />
      )}
      {note && <p className="mt-2 text-xs text-muted">{note}</p>}
      {engineWarnings(engines, check).map((warning) => (
        <p key={warning} className="mt-2 text-xs text-error">
          {warning}
        </p>
      ))}
    </>
  )
}
