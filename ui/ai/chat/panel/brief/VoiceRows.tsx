/*
 * Chooses the film's language, the source of its voices and the narrator. The three depend on each
 * other: a new language or source may rule out the chosen voice, and then the same change sets the
 * voice back to automatic. The voices on offer are put together from the user's ElevenLabs voices
 * and a probe of the local ones, and then narrowed to the source. Voices that do not speak the
 * film's language stay available in a group of their own.
 */
import { getLanguage, SCRIPT_LANGUAGES } from '@/common/speech'
import { isLocalProvider, voiceNotice } from '@/common/voices'
import { providerAllowed } from '@/making/auto'
import { ChoiceRow, type DropdownOption, LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { AUTOMATIC, type HasKey } from './engines'
import { CHOICE_CLASS, type RowProps } from './rows'
import { useVoices } from './useServices'
import { keepsVoice, speaks, type VoiceChoice, voiceChoices, voicesToInstall } from './voices'

const LANGUAGES = SCRIPT_LANGUAGES.map(({ id, label }) => ({ value: id as string, label, hint: id }))
const SOURCES = [
  {
    value: 'auto',
    label: 'Auto',
    title: 'Die beste verfügbare Stimme — ElevenLabs, wenn ein Key da ist, sonst kostenlos.',
  },
  {
    value: 'elevenlabs',
    label: 'ElevenLabs',
    title: 'Immer ElevenLabs (braucht einen API-Key und Kontingent).',
  },
  {
    value: 'free',
    label: 'Kostenlos',
    title:
      'Nur die kostenlosen Open-Source-Stimmen auf diesem Rechner (Kokoro, Chatterbox, Piper). ElevenLabs wird nie benutzt.',
  },
]
/**
 * Its keys also serve as the list of known sources, against which the brief's value is checked.
 */
const AUTOMATIC_VOICE: Readonly<Record<string, string>> = {
  auto: 'Automatisch (beste verfügbare Stimme)',
  elevenlabs: 'Automatisch (ElevenLabs)',
  free: 'Automatisch (beste kostenlose Stimme)',
}
const NARRATOR =
  'Die Stimme des Erzählers. Figuren im Video bekommen automatisch jeweils eine andere Stimme, damit nicht alle gleich klingen. „Automatisch" wählt für jede Sprache und jede Art von Text die beste verfügbare Stimme — auch die kostenlosen lokalen.'

/** Voices that speak another language stand below the others. */
function voiceOptions(voices: readonly VoiceChoice[], language: string): DropdownOption[] {
  // A voice without a group speaks the film's language; the split below relies on that.
  const options = voices.map((voice) => ({
    value: voice.id,
    label: voice.name,
    hint: isLocalProvider(voice.provider) ? 'lokal' : voice.provider === 'elevenlabs' ? '11L' : undefined,
    title: voice.about,
    group: speaks(voice, language) ? undefined : 'Andere Sprachen',
  }))
  // Filtering twice keeps the voices' order within each half and puts the grouped ones next to
  // each other, under one heading.
  return [...options.filter(({ group }) => !group), ...options.filter(({ group }) => group)]
}

export function VoiceRows({ brief, onChange, disabled, hasKey }: RowProps & { hasKey: HasKey }) {
  const { own, probe } = useVoices(hasKey('elevenlabs'))
  const voices = voiceChoices({ own, probe, hasKey })
  const language = getLanguage(brief.language)
  // An unknown source in the brief is shown as auto, which also guarantees a label for the first
  // voice option. The brief itself is not corrected by this.
  const source = AUTOMATIC_VOICE[brief.voiceSource] ? brief.voiceSource : 'auto'
  // Engines that are not set up yet offer no voices, so the title at least names them.
  const missing = voicesToInstall(probe)
  const later =
    missing.length > 0
      ? ` Noch nicht eingerichtet: ${missing.join(', ')} — wird beim ersten Lauf geladen.`
      : ''
  // Id and provider are cleared together, because the provider is what a later change of source is
  // checked against and must not outlive its voice.
  const noVoice = { voiceId: null, voiceProvider: null }
  return (
    <>
      <ChoiceRow
        label="Sprache"
        title="Die Sprache, in der geschrieben und gesprochen wird."
        className={CHOICE_CLASS}
        disabled={disabled}
        value={language.id as string}
        options={LANGUAGES}
        onChange={(value) =>
          onChange({ language: value, ...(!keepsVoice(brief.voiceId, value, voices) && noVoice) })
        }
      />
      <LabeledRow label="Stimmen">
        <SegmentedControl
          ariaLabel="Stimmen"
          disabled={disabled}
          value={source}
          options={SOURCES}
          onChange={(voiceSource) => {
            // Tested against the new source, not the one in the brief. An ElevenLabs voice is lost
            // on the way to free; without a chosen voice there is no provider, and nothing is
            // added to the change.
            const isLost = brief.voiceProvider && !providerAllowed(brief.voiceProvider, voiceSource)
            onChange({ voiceSource, ...(isLost && noVoice) })
          }}
        />
      </LabeledRow>
      <ChoiceRow
        label="Stimme"
        title={NARRATOR + later}
        width="w-80"
        className={CHOICE_CLASS}
        disabled={disabled}
        value={brief.voiceId ?? AUTOMATIC}
        placeholder={voiceNotice(brief.voiceProvider) || undefined}
        options={[
          { value: AUTOMATIC, label: AUTOMATIC_VOICE[source]! },
          ...voiceOptions(
            voices.filter(({ provider }) => providerAllowed(provider, source)),
            language.id,
          ),
        ]}
        onChange={(value) => {
          // Searches all voices, not just the listed ones. AUTOMATIC matches none of them and so
          // clears the choice.
          const voice = voices.find(({ id }) => id === value)
          onChange(voice ? { voiceId: voice.id, voiceProvider: voice.provider } : noVoice)
        }}
      />
    </>
  )
}
