import type { MessageOf } from '@/making/chat/messages'
import { cx, Icon } from '@/ui/shell/kit'
import { toolWords } from './toolWords'

/** One call of a tool that stands outside of a step. */
export const ToolCallChip = ({ message: { name, ok } }: { message: MessageOf<'tool_call'> }) => (
  <div className="mx-auto flex max-w-full items-center gap-2 rounded-full border border-line px-3 py-1 text-xs">
    <Icon name={ok ? 'check' : 'error'} size={14} className={ok ? 'text-accent' : 'text-error'} />
    <span className={cx('font-medium', !ok && 'text-error')}>{toolWords(name)}</span>
  </div>
)
