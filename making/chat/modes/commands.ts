export const SLASH_COMMANDS = [
  { name: 'continue', usage: '/continue', desc: 'Setzt den letzten unterbrochenen Lauf fort' },
  { name: 'retry', usage: '/retry', desc: 'Versucht den letzten Auftrag noch einmal' },
  { name: 'undo', usage: '/undo', desc: 'Nimmt den letzten Schritt zurück, auch ohne offenen Editor' },
  { name: 'revert', usage: '/revert', desc: 'Nimmt alle Änderungen des letzten Laufs zurück' },
  { name: 'style', usage: '/style', desc: 'Öffnet die gespeicherten Schnittstile' },
  { name: 'help', usage: '/help', desc: 'Zeigt diese Liste' },
] as const

export interface SlashCommand {
  name: (typeof SLASH_COMMANDS)[number]['name'] | 'unknown'
  /** The whole line. */
  raw: string
  /** The command's word as it was written. */
  typed: string
  args: string
}

export const NO_INTERRUPTED_RUN_TEXT =
  'Kein unterbrochener Auto- oder Pro-Lauf in diesem Chat — die Nachricht geht an den Standard-Modus.'

export function parseSlashCommand(text?: string | null): SlashCommand | null {
  const raw = (text ?? '').trim()
  const match = /^\/([a-zäöüß][\w-]*)(?:\s+([\s\S]*))?$/i.exec(raw)
  if (!match) return null
  const typed = match[1]!
  const known = SLASH_COMMANDS.find(({ name }) => name === typed.toLowerCase())
  return { name: known?.name ?? 'unknown', raw, typed, args: (match[2] ?? '').trim() }
}

export const slashHelpText = (): string =>
  ['Befehle:', ...SLASH_COMMANDS.map(({ usage, desc }) => `${usage} — ${desc}`)].join('\n')
