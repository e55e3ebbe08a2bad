import { cx } from '@/ui/shell/kit'
import type { CommandEntry } from './useCommands'

interface CommandListProps {
  id: string
  commands: readonly CommandEntry[]
  chosen?: CommandEntry
  onChoose: (usage: string) => void
}

export function CommandList({ id, commands, chosen, onChoose }: CommandListProps) {
  if (commands.length === 0) return null
  return (
    <div
      id={id}
      role="listbox"
      aria-label="Befehle"
      className="absolute inset-x-0 bottom-full z-20 mb-2 rounded-xl border border-line bg-surface-3 p-1 shadow-float"
    >
      {commands.map((command) => (
        <div
          key={command.name}
          id={`${id}-${command.name}`}
          role="option"
          tabIndex={-1}
          aria-selected={command === chosen}
          className={cx(
            'flex h-8 cursor-default items-center gap-3 rounded-md px-2.5 text-xs hover:bg-text/8',
            command === chosen && 'bg-accent/15',
          )}
          // The field keeps the focus.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChoose(command.usage)}
          onKeyDown={() => {}}
        >
          <span className="w-18 shrink-0 font-mono font-medium text-accent">{command.usage}</span>
          <span className="truncate text-muted">{command.desc}</span>
        </div>
      ))}
    </div>
  )
}
