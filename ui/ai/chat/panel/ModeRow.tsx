import { CHAT_TYPE_ORDER, CHAT_TYPES, DEFAULT_CHAT_TYPE } from '@/making/chat/modes'
import { Dropdown, Toggle } from '@/ui/shell/kit'
import type { AIChat } from '../hook'

const OPTIONS = CHAT_TYPE_ORDER.map((type) => {
  const { label, icon, desc } = CHAT_TYPES[type]
  return { value: type, label, icon, title: desc }
})

const OPTIONS_OF_GRAPHICS = OPTIONS.filter(({ value }) => value !== 'advanced_ai')

interface ModeRowProps {
  chat: AIChat
  busy: boolean
  /** Nothing that makes films is offered. */
  isGraphic?: boolean
}

/** How the chat works: under the field, beside the button that sends. */
export function ModeRow({ chat, busy, isGraphic = false }: ModeRowProps) {
  const { chatType, setChatType, aiVideos, setAiVideos, modelTier, fullAnalysis, setFullAnalysis } = chat
  const isAdvanced = chatType === 'advanced_ai'
  const shownType = isGraphic && isAdvanced ? DEFAULT_CHAT_TYPE : chatType
  return (
    <div className="flex items-center gap-2">
      <Dropdown
        aria-label="Art des Chats"
        value={shownType}
        options={isGraphic ? OPTIONS_OF_GRAPHICS : OPTIONS}
        disabled={busy}
        title={CHAT_TYPES[shownType].desc}
        className="bg-transparent! text-muted"
        onChange={({ value }) => setChatType(value)}
      />
      {!isGraphic && (
        <Toggle
          label="KI-Videos"
          checked={aiVideos || isAdvanced}
          disabled={busy || isAdvanced}
          className="w-auto! text-xs"
          title={
            isAdvanced
              ? 'Advanced AI erzeugt immer ein KI-Video — mit Figurenblättern und 3D-Skizzen vor den Clips.'
              : aiVideos
                ? 'An: Jeder Clip wird direkt vom KI-Videomodell erzeugt — ohne Figurenblätter und 3D-Skizzen.'
                : 'Aus: Die KI arbeitet mit deinen Videos und dem Projekt.'
          }
          onChange={setAiVideos}
        />
      )}
      {modelTier === 'pro' && (
        <Toggle
          label="Ausführlich"
          checked={fullAnalysis}
          disabled={busy}
          className="ml-auto w-auto! text-xs"
          title={
            fullAnalysis
              ? 'Vollständig analysieren: jedes Video mit allen Modellen (langsam).'
              : 'Aus: zuerst ein kurzer Überblick, dann nur das, was der Schnitt braucht.'
          }
          onChange={setFullAnalysis}
        />
      )}
    </div>
  )
}
