/*
 * Sets where the language model, the gateway and the generation server are, and shows how they
 * answer. AiSection loads what the host holds, and its fields store their changes through save,
 * which then loads everything again. The fresh servers object makes both status lines ask anew.
 * ModelTest sends a short question to the model, but waits for the last save first and drops an
 * answer that belongs to earlier settings.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { withComma } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { type ComfyServerStatus, desktop, type ServerChanges } from '@/host/bridge'
import { probeGatewayDiagnose } from '@/making/backends'
import { forgetComfyBaseUrl } from '@/making/generation'
import { callModel, changeServers, createQwenTransport, serverChanges } from '@/making/model'
import { getConfig } from '@/making/world/proxy'
import { SmallButton, useLoaded, useReturns } from '@/ui/shell/kit'
import { KeyField } from './KeyField'
import { OtherPcSection } from './OtherPcSection'
import { type Outcome, OutcomeNote, SectionTitle } from './rows'
import { ValueField } from './ValueField'

type Servers = Awaited<ReturnType<NonNullable<typeof globalThis.desktopApi>['servers']['get']>>

/**
 * Covers only the codes that need words of their own; for others gatewayState shows the reason
 * from the probe, or nothing if there is none.
 */
const GATEWAY_WORDS: Partial<Record<string, string>> = {
  unconfigured: 'Es fehlt noch der Schlüssel.',
  auth: 'Das Gateway nimmt den Schlüssel nicht an.',
}

/** Empty while there is none. */
async function gatewayState(): Promise<string> {
  // Without an address there is nothing to probe, and the status line stays empty.
  const address = await getConfig('GATEWAY')
  if (!address) return ''
  const { ok, code, reason } = await probeGatewayDiagnose()
  return ok ? `Das Gateway antwortet unter ${address}.` : (GATEWAY_WORDS[code ?? ''] ?? reason ?? '')
}

/**
 * The order decides: a running server is reported as such even with an error, while an installed
 * one that has an error shows the error. The last sentence is left for a server that neither runs
 * nor is installed and gave no error.
 */
export const comfyWords = ({ running, installed, baseUrl, root, error }: Partial<ComfyServerStatus>) => {
  if (running) return `ComfyUI läuft unter ${baseUrl}.`
  if (installed && !error) return 'ComfyUI ist eingerichtet und startet, sobald es gebraucht wird.'
  return error ? inWords(error) : `ComfyUI antwortet nicht unter ${baseUrl} und liegt nicht in ${root}.`
}

/** Where the assistant's language model and the generation server are. */
export function AiSection() {
  // Null until the host has answered for the first time; the fields are not drawn before that.
  const [servers, setServers] = useState<Servers | null>(null)
  const [failure, setFailure] = useState('')
  /** What counts while a field is empty. */
  const [usual, setUsual] = useState({ address: '', model: '' })
  // Passing servers as the second argument ties the question to the loaded object, so each load
  // asks again. A failed status ends as words in the same line.
  const comfy = useLoaded(async () => servers && desktop().comfy.status().then(comfyWords, inWords), servers)
  const gateway = useLoaded(async () => servers && gatewayState().catch(inWords), servers)
  // A ref, so that a click on the test reads the newest save and not the one of an earlier render.
  const saving = useRef<Promise<unknown>>(Promise.resolve())
  const load = useCallback(async () => {
    const { servers: host, qwen } = desktop()
    setServers(await host.get())
    // Asked after setServers, so the fields need not wait for the model's server. If it does not
    // answer, only the placeholders lack their values.
    const health = await qwen.health().catch(() => null)
    setUsual({ address: health?.base_url ?? '', model: health?.configured_model ?? '' })
  }, [])
  const returns = useReturns()
  // biome-ignore lint/correctness/useExhaustiveDependencies: servers may have been started meanwhile
  useEffect(() => void load().catch((error) => setFailure(inWords(error))), [load, returns])
  if (!servers) return failure && <OutcomeNote ok={false} text={failure} />

  // Takes just the changed fields. The cleanup in finally also runs after a refusal, so the page
  // shows what the host really holds.
  const save = (changes: ServerChanges) => {
    const work = changeServers(changes).finally(() => {
      forgetComfyBaseUrl()
      void load()
    })
    // The test only needs to know that the save is over, so its failure is swallowed here. The
    // field gets the original promise and can still show the error.
    saving.current = work.catch(() => {})
    return work
  }
  return (
    <>
      <SectionTitle>Sprachmodell</SectionTitle>
      <p className="mb-2 text-xs text-muted">
        Es liest deine Aufträge im KI-Chat. Jeder Server geht, der die Schnittstelle „/v1/chat/completions“
        hat, auf diesem Computer oder im Netz.
      </p>
      <ValueField
        label="Adresse"
        description="Des Servers, etwa http://localhost:11434"
        placeholder={servers.pcAddress || usual.address || 'http://localhost:11434'}
        value={servers.modelAddress}
        onSave={(modelAddress) => save({ modelAddress })}
      />
      <KeyField
        label="Schlüssel"
        description="Nur, wenn der Server einen verlangt"
        isSet={servers.hasModelKey}
        onSave={(modelKey) => save({ modelKey })}
      />
      <ValueField
        label="Modell"
        description="Sein Name, wie der Server ihn nennt"
        placeholder={usual.model}
        value={servers.modelName}
        onSave={(modelName) => save({ modelName })}
      />
      <ModelTest saved={() => saving.current} />
      <SectionTitle>Schnitt nach einer Vorlage</SectionTitle>
      <p className="mb-2 text-xs text-muted">
        Ein Gateway plant aus deinen Videos einen Schnitt, der einem anderen Video folgt. Ohne eines schneidet
        der Assistent selbst.
      </p>
      <ValueField
        label="Adresse"
        description="Des Gateways, etwa https://gateway.example"
        placeholder="https://"
        value={servers.gatewayAddress}
        onSave={(gatewayAddress) => save({ gatewayAddress })}
      />
      <KeyField
        label="Schlüssel"
        description="Den du mit der Adresse bekommen hast"
        isSet={servers.hasGatewayKey}
        onSave={(gatewayKey) => save({ gatewayKey })}
      />
      <p role="status" className="text-xs text-muted">
        {gateway}
      </p>
      <SectionTitle>Bilder und Videos</SectionTitle>
      <ValueField
        label="ComfyUI"
        description="Sein Ordner, oder seine Adresse auf diesem oder einem anderen Computer"
        placeholder="http://127.0.0.1:8188"
        value={servers.generation}
        onSave={(generation) => save({ generation })}
      />
      <p role="status" className="min-h-4 text-xs text-muted">
        {comfy}
      </p>
      <OtherPcSection servers={servers} onSave={save} />
    </>
  )
}

/** Asks the model something, as the assistant does. */
function ModelTest({ saved }: { saved: () => Promise<unknown> }) {
  const [isBusy, setBusy] = useState(false)
  const [result, setResult] = useState<Outcome | null>(null)
  // A result says nothing about other settings, so any change of the servers removes it.
  useEffect(() => serverChanges.subscribe(() => setResult(null)), [])
  const test = async () => {
    setBusy(true)
    // The click has just left a field.
    await saved()
    // Taken after the wait: the save caused by this very click then belongs to the question and
    // does not count as a later change.
    const asked = serverChanges.get()
    // If the value has changed by the time the answer comes, it is dropped.
    const show = (result: Outcome) => asked === serverChanges.get() && setResult(result)
    try {
      const begin = performance.now()
      const { model, answeredModel } = await callModel(createQwenTransport(), {
        messages: [{ role: 'user', content: 'Antworte nur mit: Bereit.' }],
        max_tokens: 64,
      })
      // At least a tenth of a second is reported, so 40 ms appear as 0.1 and not as zero.
      const seconds = withComma(Math.max(0.1, (performance.now() - begin) / 1000), 1)
      show({ ok: true, text: `${answeredModel || model} hat in ${seconds} s geantwortet.` })
    } catch (error) {
      show({ ok: false, text: inWords(error) })
    }
    // Reached after a failure too, because the catch above turns it into a result.
    setBusy(false)
  }
  return (
    <div className="flex min-h-14 items-center gap-3 py-2">
      <SmallButton loading={isBusy} onClick={() => void test()}>
        Verbindung testen
      </SmallButton>
      {result && !isBusy && <OutcomeNote {...result} />}
    </div>
  )
}
