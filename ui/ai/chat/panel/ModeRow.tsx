import { CHAT_TYPE_ORDER, CHAT_TYPES } from '@/making/chat/modes'
import { Dropdown, Toggle } from '@/ui/shell/kit'
import type { AIChat } from '../hook'

const OPTIONS = CHAT_TYPE_ORDER.map((type) => {
  const { label, icon, desc } = CHAT_TYPES[type]
  return { value: type, label, icon, title: desc }
})

/** How the chat works: under the field, beside the button that sends. */
export function ModeRow({ chat, busy }: { chat: AIChat; busy: boolean }) {
  const { chatType, setChatType, aiVideos, setAiVideos, modelTier, fullAnalysis, setFullAnalysis } = chat
  const isAdvanced = chatType === 'advanced_ai'
  return (
    <div className="flex items-center gap-2">
      <Dropdown
        aria-label="Art des Chats"
        value={chatType}
        options={OPTIONS}
        disabled={busy}
        title={CHAT_TYPES[chatType].desc}
        className="bg-transparent! text-muted"
        onChange={({ value }) => setChatType(value)}
      />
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
