import { type ReactNode, useState } from 'react'
import { inWords } from '@/common/reasons'
import type { MessageOf, StepStatus, ToolCallLine } from '@/making/chat/messages'
import { RunProgressBar, RunStatusIcon, runCount } from '@/ui/ai/runs'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { RunElapsedBadge } from './RunElapsedBadge'
import { isInterruptedByRestart, stepDisplayLabel } from './steps'
import { toolWords } from './toolWords'

const RESTART_NOTE = 'Durch den Neustart der App unterbrochen — „/continue“ macht weiter.'

type StepMessage = MessageOf<'run_step' | 'auto_step'>
type Opened = Pick<MessageOf<'run_step'>, 'text' | 'tools' | 'detail'>

const ToolLine = ({ name, ok = true }: ToolCallLine) => (
  <li className={cx('flex items-center gap-1.5 text-xs', !ok && 'text-error')}>
    <Icon name={ok ? 'check' : 'close'} size={14} />
    {toolWords(name)}
  </li>
)

const Details = ({ text, tools, detail }: Opened) => (
  <div className="flex flex-col gap-2 border-line border-t pt-2">
    {text?.trim() && <Markdown text={text} className="max-h-64 overflow-y-auto" />}
    {tools && tools.length > 0 && (
      <ul className="flex flex-col gap-0.5 text-muted">
        {tools.map((tool, index) => (
          <ToolLine key={index} {...tool} />
        ))}
      </ul>
    )}
    {detail?.map((line, index) => (
      <p key={index} className="text-muted text-xs whitespace-pre-wrap select-text wrap-anywhere">
        {line}
      </p>
    ))}
  </div>
)

interface RunStepCardProps {
  message: StepMessage
  status?: StepStatus
  children?: ReactNode
}

function RunStepCard({ message, status = message.status ?? 'running', children }: RunStepCardProps) {
  const [isOpen, setOpen] = useState(false)
  const { detail, text, label } = message
  const { tools } = message as Opened
  const { done, total } = message as MessageOf<'auto_step'>
  const isRunning = status === 'running' || status === 'waiting'
  const failed = status === 'error'
  const canOpen = Boolean(detail?.length || tools?.length || text?.trim())
  const head = (
    <>
      <RunStatusIcon status={status} />
      <span className={cx('min-w-0 flex-1 truncate font-medium', failed && 'text-error')}>
        {stepDisplayLabel(label)}
      </span>
      <span className="text-muted text-xs tabular-nums">{runCount({ done, total })}</span>
      <RunElapsedBadge message={message} running={isRunning} />
      {canOpen && (
        <Icon
          name="expand_more"
          className={cx('text-muted transition-transform duration-180', isOpen && 'rotate-180')}
        />
      )}
    </>
  )
  const row = 'flex w-full items-center gap-2 text-left'
  return (
    <section
      className={cx(
        'flex flex-col gap-2 rounded-xl border bg-surface-2 p-2 pr-3 text-[13px]',
        failed ? 'border-error/40' : 'border-line',
      )}
    >
      {canOpen ? (
        <PlainButton aria-expanded={isOpen} className={row} onClick={() => setOpen(!isOpen)}>
          {head}
        </PlainButton>
      ) : (
        <div className={row}>{head}</div>
      )}
      <RunProgressBar done={done} total={total} failed={failed} />
      {children}
      {isOpen && canOpen && (
        <Details text={text} tools={tools} detail={failed ? detail?.map((line) => inWords(line)) : detail} />
      )}
    </section>
  )
}

/** A step that a restart left open says so instead of working for ever. */
export function RestoredStepCard({ message }: { message: StepMessage }) {
  const { status = 'running' } = message
  const isCut = (status === 'running' || status === 'waiting') && isInterruptedByRestart(message)
  if (!isCut) return <RunStepCard message={message} />
  // Nobody knows when it stopped.
  return (
    <RunStepCard message={{ ...message, startedAt: undefined }} status="error">
      <p className="text-error text-xs">{RESTART_NOTE}</p>
    </RunStepCard>
  )
}
