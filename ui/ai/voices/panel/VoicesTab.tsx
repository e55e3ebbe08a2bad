import { useCallback, useEffect, useState } from 'react'
import { DEFAULT_SCRIPT_LANGUAGE, SCRIPT_LANGUAGES } from '@/common/speech'
import { type CatalogueVoice, providerOfVoice, providerSpeaks, voiceNotice } from '@/common/voices'
import { ElevenLabsClient, LocalVoiceClient, type LocalVoiceProbe } from '@/making/voices'
import { currentProject } from '@/making/world/projects'
import { keyStatus } from '@/making/world/proxy'
import { Button, cx, inputClass, SelectField, useReturns, WorkProgress } from '@/ui/shell/kit'
import { useKept, useStoreSelector, useWritten } from '@/ui/shell/store'
import { EngineRow } from './EngineRow'
import { speakIntoProject, speaking, stopSpeaking } from './speaking'
import { usableVoices } from './speakText'
import { VoiceDesign } from './VoiceDesign'
import { VoicePreview } from './VoicePreview'

const ENGINES = ['piper', 'kokoro', 'chatterbox'] as const
const LANGUAGES = SCRIPT_LANGUAGES.map(({ id, label }) => ({ value: id, label }))

const speaks = (voice: CatalogueVoice, language: string) =>
  voice.languages ? voice.languages.includes(language) : providerSpeaks(providerOfVoice(voice), language)

/** Free voices: set them up, and have a text spoken into the project. */
export function VoicesTab() {
  const [probe, setProbe] = useState<LocalVoiceProbe | null>(null)
  const [voices, setVoices] = useState<CatalogueVoice[]>([])
  const [text, setText] = useWritten(`${currentProject.get()?.path} speech`, '')
  const [language, setLanguage] = useKept<string>('speech language', DEFAULT_SCRIPT_LANGUAGE)
  const [voiceId, setVoiceId] = useKept('speech voice', '')
  const share = useStoreSelector(speaking)
  const keys = useStoreSelector(keyStatus)

  const look = useCallback(async () => {
    setProbe(await LocalVoiceClient.probe())
    setVoices(await usableVoices())
  }, [])
  const returns = useReturns()
  // biome-ignore lint/correctness/useExhaustiveDependencies: with a key come the voices of its account
  useEffect(() => void look(), [look, keys, returns])

  const fitting = voices.filter((voice) => speaks(voice, language))
  const voice = fitting.find(({ id }) => id === voiceId) ?? fitting[0]

  const speak = () => voice && void speakIntoProject({ text, language, narrator: voice })

  return (
    <div className="flex h-full flex-col gap-4 overflow-y-auto p-3">
      <section className="flex flex-col gap-2">
        <h3 className="text-xs font-semibold">Text sprechen lassen</h3>
        <p className="text-muted text-xs">
          Für lange Texte und Gespräche: Jede Rolle bekommt ihre Stimme. Einen einzelnen Satz spricht
          „Text-zu-Sprache“ schneller.
        </p>
        <textarea
          className={cx(inputClass(), 'h-auto min-h-28 resize-y px-2 py-2')}
          aria-label="Text"
          placeholder={'Eine Zeile für jeden Satz.\nAnna (ruhig): So spricht eine Rolle.'}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <div className="grid grid-cols-[repeat(auto-fit,minmax(min(160px,100%),1fr))] gap-2">
          <SelectField
            value={language}
            options={LANGUAGES}
            onChange={(event) => setLanguage(event.target.value)}
          />
          <SelectField
            value={voice?.id ?? ''}
            disabled={fitting.length === 0}
            options={
              fitting.length > 0
                ? fitting.map(({ id, name }) => ({ value: id!, label: name ?? id! }))
                : [{ value: '', label: 'Keine Stimme für diese Sprache' }]
            }
            onChange={(event) => setVoiceId(event.target.value)}
          />
        </div>
        {voiceNotice(voice?.provider) && (
          <p role="status" className="text-warning text-xs">
            {voiceNotice(voice?.provider)}
          </p>
        )}
        {voice && <VoicePreview key={voice.id} voice={voice} />}
        {share === null ? (
          <Button disabled={!voice || !text.trim()} onClick={speak}>
            Sprechen
          </Button>
        ) : (
          <WorkProgress text="Der Text wird gesprochen…" share={share} onStop={stopSpeaking} />
        )}
      </section>
      {ElevenLabsClient.isAvailable() && <VoiceDesign onMade={setVoiceId} />}
      <section className="flex flex-col gap-1">
        <h3 className="text-xs font-semibold">Kostenlose Stimmen auf diesem Computer</h3>
        <ul className="flex flex-col">
          {probe &&
            ENGINES.map((engine) => (
              <EngineRow key={engine} engine={engine} probe={probe} onChanged={look} />
            ))}
        </ul>
      </section>
    </div>
  )
}
