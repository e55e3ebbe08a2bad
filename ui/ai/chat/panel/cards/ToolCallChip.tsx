import { isRecord } from '@/common/basics'
import type { MessageOf } from '@/making/chat/messages'
import { cx, Icon } from '@/ui/shell/kit'

/** One call of a tool that stands outside of a step. */
export function ToolCallChip({ message }: { message: MessageOf<'tool_call'> }) {
  const { name, input, ok, result } = message
  const text = JSON.stringify(input ?? {})
  const error = isRecord(result) ? result.error : undefined
  return (
    <div
      title={String(error ?? JSON.stringify(result) ?? '')}
      className="mx-auto flex max-w-full items-center gap-2 rounded-full border border-line px-3 py-1 text-xs"
    >
      <Icon name={ok ? 'check' : 'error'} size={14} className={ok ? 'text-accent' : 'text-error'} />
      <span className={cx('font-medium', !ok && 'text-error')}>{name}</span>
      <span title={text} className="truncate font-mono text-muted">
        {text}
      </span>
    </div>
  )
}
