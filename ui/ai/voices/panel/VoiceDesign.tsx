import { createStore } from '@/common/store'
import { ElevenLabsClient } from '@/making/voices'
import { explainFailure } from '@/making/world/services'
import { Button, cx, inputClass } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'

/** The service wants some words to go by, and reads no more than so many. */
const [LEAST_LETTERS, MOST_LETTERS] = [20, 1000]

/** It is paid for, and goes on while other tabs are looked at; what was written stays there. */
const design = createStore({ description: '', name: '', isBusy: false })
const change = (part: Partial<ReturnType<typeof design.get>>) => design.set((all) => ({ ...all, ...part }))

/** Makes a voice from words about the person it belongs to. */
export function VoiceDesign({ onMade }: { onMade: (voiceId: string) => void }) {
  const { description, name, isBusy } = useStoreSelector(design)
  const told = description.trim()
  const make = async () => {
    change({ isBusy: true })
    try {
      const made = await ElevenLabsClient.designVoice(told, { name: name.trim() || told.slice(0, 40) })
      globalToast.success(`Die Stimme „${made.name}“ steht jetzt zur Wahl.`)
      // The next one may be described by now.
      const now = design.get()
      if (now.description === description) change({ description: '' })
      if (now.name === name) change({ name: '' })
      onMade(made.voiceId)
    } catch (failure) {
      globalToast.error(explainFailure(failure))
    }
    change({ isBusy: false })
  }
  return (
    <details>
      <summary className="cursor-pointer text-xs font-semibold">Eigene Stimme entwerfen</summary>
      <div className="mt-2 flex flex-col gap-2">
        <textarea
          className={cx(inputClass(), 'h-auto min-h-16 resize-y px-2 py-2')}
          aria-label="Beschreibung der Stimme"
          placeholder="Eine alte Fischerin, rau und freundlich, spricht langsam."
          maxLength={MOST_LETTERS}
          value={description}
          onChange={(event) => change({ description: event.target.value })}
        />
        <input
          className={inputClass()}
          aria-label="Name der Stimme"
          placeholder="Name"
          value={name}
          onChange={(event) => change({ name: event.target.value })}
        />
        <Button disabled={isBusy || told.length < LEAST_LETTERS} onClick={() => void make()}>
          {isBusy ? 'Stimme entsteht…' : 'Entwerfen (ElevenLabs)'}
        </Button>
      </div>
    </details>
  )
}
