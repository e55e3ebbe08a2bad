import { textIn } from '@/common/basics'
import { type MessageOf, refusalInWords } from '@/making/chat/messages'
import { cx, Icon } from '@/ui/shell/kit'
import { toolWords } from './toolWords'

/** One call of a tool that stands outside of a step. */
export const ToolCallChip = ({ message }: { message: MessageOf<'tool_call'> }) => {
  const { name, ok, input } = message
  const error = textIn((message.result as { error?: unknown } | undefined)?.error)
  const reason = error && refusalInWords(error)
  return (
    <div
      title={JSON.stringify(input)}
      className="mx-auto flex max-w-full items-center gap-2 rounded-full border border-line px-3 py-1 text-xs"
    >
      <Icon name={ok ? 'check' : 'error'} size={14} className={ok ? 'text-accent' : 'text-error'} />
      <span className={cx('font-medium', !ok && 'text-error')}>{toolWords(name)}</span>
      {!ok && reason && (
        <span className="min-w-0 truncate text-muted" title={reason}>
          {reason}
        </span>
      )}
    </div>
  )
}
