import { useId, useState } from 'react'
import type { MessageOf } from '@/making/chat/messages'
import { cx, Icon, IconButton, PlainButton } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { SavePlanButton } from '../../../saved'
import { RunElapsedBadge } from '../RunElapsedBadge'

const PRO_STEP_ICONS: Readonly<Record<string, string>> = {
  prompt_expanded: 'psychology',
  reference_analyzed: 'visibility',
  target_analyzed: 'video_search',
  editing_plan: 'edit_note',
}

/** What one step of a professional run found out or planned; a press opens it. */
export function ProStepCard({ message }: { message: MessageOf<'pro_step'> }) {
  const [isOpen, setOpen] = useState(false)
  const textId = useId()
  const { eventName = '', label, text, saveRef } = message
  const opens = { 'aria-expanded': isOpen, 'aria-controls': textId, onClick: () => setOpen(!isOpen) }
  return (
    <section
      aria-label={label}
      className="flex flex-col gap-2 rounded-xl border border-line bg-surface-2 p-2 text-[13px]"
    >
      <div className="flex items-center gap-1">
        <PlainButton className="flex h-7 min-w-0 flex-1 items-center gap-2 text-left" {...opens}>
          <Icon name={PRO_STEP_ICONS[eventName] ?? 'auto_awesome'} className="text-accent" />
          <span className="min-w-0 flex-1 truncate font-medium" title={label}>
            {label}
          </span>
          <RunElapsedBadge message={message} running={false} />
        </PlainButton>
        {saveRef && <SavePlanButton saveRef={saveRef} />}
        <IconButton size="xs" title={isOpen ? 'Zuklappen' : 'Aufklappen'} {...opens}>
          <Icon
            name="expand_more"
            className={cx('transition-transform duration-180', isOpen && 'rotate-180')}
          />
        </IconButton>
      </div>
      {isOpen && text?.trim() && (
        <div id={textId} className="max-h-80 overflow-y-auto border-line border-t pt-2">
          <Markdown text={text} />
        </div>
      )}
    </section>
  )
}
