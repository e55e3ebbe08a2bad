import type { ReactNode } from 'react'
import { allowedDurations, type ClipDurations, durationRange } from '@/common/generation'
import {
  cx,
  Icon,
  IconButton,
  InlineNumberField,
  MenuButton,
  PopoverSurface,
  Slider,
  usePopover,
} from '@/ui/shell/kit'
import type { GenerationToolSpec, ModelOption } from '../tools'
import type { GenerationAttachment, RunnerInput } from '../types'

const PROMPT_BOX_MAX_HEIGHT = 200

interface ChoiceProps {
  label: string
  options: readonly ModelOption[]
  chosen: string | null
  onChoose: (id: string) => void
}

export const ChoiceMenu = ({ label, options, chosen, onChoose }: ChoiceProps) => (
  <MenuButton
    title={label}
    menuWidth={280}
    entries={options.map(({ id, name, desc, badge }) => ({
      label: name,
      hint: badge,
      title: desc,
      checked: id === chosen,
      onSelect: () => onChoose(id),
    }))}
    className="flex h-7 min-w-0 max-w-full items-center gap-1 rounded-full px-2 text-muted text-xs hover:bg-text/8 hover:text-text"
  >
    <span className="truncate">{options.find(({ id }) => id === chosen)?.name ?? label}</span>
    <Icon name="expand_more" size={14} />
  </MenuButton>
)

interface DurationProps {
  label: string
  value: number
  engine: { durations: ClipDurations }
  onChange: (seconds: number) => void
}

function DurationControl({ label, value, engine, onChange }: DurationProps) {
  const [first = 0, second = 0] = allowedDurations(engine)
  const range = { ...durationRange(engine), step: Math.max(1, second - first) }
  const { popover, trigger, isOpen } = usePopover({ estimatedHeight: 64 })
  return (
    <>
      <IconButton {...trigger} icon="timer" size="xs" active={isOpen} title={`${label}: ${value}s`} />
      <PopoverSurface popover={popover} width={260} label={label} className="flex items-center gap-2 p-3">
        <div className="min-w-0 flex-1">
          <Slider label={label} value={value} {...range} onChange={onChange} />
        </div>
        <InlineNumberField value={value} {...range} unit="s" onChange={onChange} />
      </PopoverSurface>
    </>
  )
}

const TYPE_ICONS = { video: 'movie', audio: 'music_note', image: 'image' } as const

function AttachmentChip({
  attachment,
  onRemove,
}: {
  attachment: GenerationAttachment
  onRemove: () => void
}) {
  const { previewUrl, type, name } = attachment
  return (
    <span className="flex h-7 min-w-0 items-center gap-1.5 rounded-full bg-text/8 pl-1 text-xs">
      {previewUrl && type === 'image' ? (
        <img src={previewUrl} alt="" className="size-5 rounded-full object-cover" />
      ) : (
        <Icon name={TYPE_ICONS[type]} size={16} className="text-muted" />
      )}
      <span className="max-w-32 truncate">{name}</span>
      <IconButton icon="close" size="xs" iconSize={12} title="Referenz entfernen" onClick={onRemove} />
    </span>
  )
}

interface PromptBoxProps extends Pick<RunnerInput, 'prompt' | 'attachment' | 'model' | 'ratio' | 'duration'> {
  spec: GenerationToolSpec
  onPrompt: (text: string) => void
  onPick: () => void
  onDetach: () => void
  options: readonly ModelOption[]
  onModel: (id: string) => void
  onRatio: (id: string) => void
  engine: DurationProps['engine']
  onDuration: (seconds: number) => void
  running: boolean
  canSend: boolean
  onSend: () => void
  /** Further choices of a tool. */
  children?: ReactNode
}

export function GenerationPromptBox(props: PromptBoxProps) {
  const { spec, prompt, attachment, options, model, ratio, duration, running, canSend, onSend } = props

  return (
    <div
      data-beside-field=""
      className="flex flex-col gap-1 rounded-xl bg-text/5 p-2 focus-within:outline focus-within:outline-accent"
    >
      <textarea
        rows={1}
        aria-label={spec.label}
        placeholder={spec.placeholder}
        value={prompt}
        onChange={({ target }) => props.onPrompt(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          if (canSend) onSend()
        }}
        className="field-sizing-content min-h-8 resize-none bg-transparent px-1 py-1.5 text-[13px] outline-none placeholder:text-muted"
        style={{ maxHeight: PROMPT_BOX_MAX_HEIGHT }}
      />
      <div className="flex flex-wrap items-center gap-1">
        {spec.attach && (
          <IconButton
            icon={spec.attach.icon}
            size="xs"
            active={attachment !== null}
            title={spec.attach.title}
            onClick={props.onPick}
          />
        )}
        {attachment && <AttachmentChip attachment={attachment} onRemove={props.onDetach} />}
        <span className="flex-1" />
        {props.children}
        {spec.model && options.length > 1 && (
          <ChoiceMenu label={spec.model.label} options={options} chosen={model} onChoose={props.onModel} />
        )}
        {spec.ratio && (
          <MenuButton
            icon="aspect_ratio"
            size="xs"
            title={`${spec.ratio.title}: ${ratio}`}
            entries={spec.ratio.options.map(({ id, label, hint }) => ({
              label,
              hint,
              checked: id === ratio,
              onSelect: () => props.onRatio(id),
            }))}
          />
        )}
        {spec.duration && (
          <DurationControl
            label={spec.duration.title}
            value={duration}
            engine={props.engine}
            onChange={props.onDuration}
          />
        )}
        <IconButton
          icon={running ? 'progress_activity' : 'arrow_upward'}
          size="xs"
          active={canSend}
          disabled={!canSend}
          title={running ? 'Läuft…' : 'Senden (Enter)'}
          aria-label="Senden"
          className={cx('ml-auto', running && 'animate-spin')}
          onClick={onSend}
        />
      </div>
    </div>
  )
}
