interface Choice {
  label: string
  icon: string
  desc: string
}

interface ChatMode extends Choice {
  id: 'standard' | 'pro' | 'auto'
  short: string
  /** The model that answers; an automatic video picks its own. */
  model?: 'qwen' | 'gateway'
}
export type ChatModeId = ChatMode['id']

/** The three ways that a request can go. */
const CHAT_MODES: Readonly<Record<ChatModeId, ChatMode>> = {
  standard: {
    id: 'standard',
    label: 'Standard-Modus',
    short: 'Standard',
    icon: 'bolt',
    model: 'qwen',
    desc: 'Beschreibe eine Änderung — die KI setzt sie im Projekt um, mit oder ohne offenen Editor.',
  },
  pro: {
    id: 'pro',
    label: 'Pro-Modus',
    short: 'Pro',
    icon: 'workspace_premium',
    model: 'gateway',
    desc: 'Referenz und ein oder mehrere Zielvideos anhängen — analysiert, plant und schneidet: in ein neues Projekt, oder in das Projekt dieses Chats. Ohne Zielvideo: ein Sprecher erzählt das Thema, mit Bildern und Grafiken.',
  },
  auto: {
    id: 'auto',
    label: 'Auto-Modus',
    short: 'Auto',
    icon: 'movie_filter',
    desc: 'Prompt → fertiges Video im Projekt dieses Chats.',
  },
}

export const isChatMode = (id: unknown): id is ChatModeId =>
  typeof id === 'string' && Object.hasOwn(CHAT_MODES, id)

interface ChatType extends Choice {
  id: 'auto_edit' | 'crafting' | 'advanced_ai'
}
export type ChatTypeId = ChatType['id']

/** How much a run asks the user, and how it makes a video. */
export const CHAT_TYPES: Readonly<Record<ChatTypeId, ChatType>> = {
  auto_edit: {
    id: 'auto_edit',
    label: 'Auto Edit',
    icon: 'bolt',
    desc: 'Die KI entscheidet alles selbst und fragt nicht nach.',
  },
  crafting: {
    id: 'crafting',
    label: 'Crafting',
    icon: 'tune',
    desc: 'Die KI fragt nach, was Prompt und Referenz offen lassen: Thema, Stimme, Schrift, Musik.',
  },
  advanced_ai: {
    id: 'advanced_ai',
    label: 'Advanced AI',
    icon: 'movie_filter',
    desc: 'Der aufwendige Weg zum KI-Video: erst Figurenblätter, dann 3D-Skizzen in Blender, dann die Clips.',
  },
}

export const CHAT_TYPE_ORDER: readonly ChatTypeId[] = ['auto_edit', 'crafting', 'advanced_ai']
export const DEFAULT_CHAT_TYPE: ChatTypeId = 'auto_edit'
export const isChatType = (id: unknown): id is ChatTypeId =>
  typeof id === 'string' && Object.hasOwn(CHAT_TYPES, id)

export const pipelineForChatType = (type?: string | null): 'advanced' | 'simple' =>
  type === 'advanced_ai' ? 'advanced' : 'simple'

export function modelForMode(mode?: string | null) {
  if (mode === 'pro') return { modelId: 'gateway', pickReason: 'Pro' } as const
  if (mode === 'auto') return { modelId: 'qwen', pickReason: 'Auto-Video' } as const
  return { modelId: 'qwen', pickReason: 'Standard' } as const
}

interface SendFacts {
  aiVideos?: boolean
  hasReference?: boolean
  hasTargets?: boolean
  chatType?: string | null
  /** A gateway for professional runs is set up; without one requests get their videos as material. */
  isProOffered?: boolean
}

/** `mix`: the attached footage stands between generated shots. */
export function sendModeFor({ aiVideos, hasReference, hasTargets, chatType, isProOffered }: SendFacts): {
  mode: ChatModeId
  mix: boolean
} {
  const hasFootage = Boolean(hasReference || hasTargets)
  if (aiVideos || chatType === 'advanced_ai') return { mode: 'auto', mix: hasFootage }
  return { mode: hasFootage && isProOffered ? 'pro' : 'standard', mix: false }
}
