import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { cx, Icon, IconButton, InlineNumberField, Slider } from '@/ui/shell/kit'
import type { GenerationToolSpec, ModelOption } from '../tools'
import type { GenerationAttachment } from '../types'

const PROMPT_BOX_MAX_HEIGHT = 200

/** One open menu at a time; a press elsewhere or Escape closes it. */
export function useSinglePopover() {
  const rootRef = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<string | null>(null)
  useEffect(() => {
    if (!open) return
    const onPress = (event: MouseEvent) => {
      if (!rootRef.current?.contains(event.target as Node)) setOpen(null)
    }
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && setOpen(null)
    document.addEventListener('mousedown', onPress)
    document.addEventListener('keydown', onKey)
    return () => {
      document.removeEventListener('mousedown', onPress)
      document.removeEventListener('keydown', onKey)
    }
  }, [open])
  return {
    rootRef,
    isOpen: (key: string) => open === key,
    toggle: (key: string) => setOpen(open === key ? null : key),
    close: () => setOpen(null),
  }
}

const Menu = ({ label, children }: { label: string; children: ReactNode }) => (
  <div
    role="menu"
    aria-label={label}
    className="absolute right-0 bottom-9 z-20 flex max-h-72 w-64 flex-col overflow-y-auto rounded-xl border border-line bg-surface-3 p-1 shadow-float"
  >
    {children}
  </div>
)

interface ChoiceProps {
  isChosen: boolean
  title?: string
  onChoose: () => void
  children: ReactNode
}

const Choice = ({ isChosen, title, onChoose, children }: ChoiceProps) => (
  <button
    type="button"
    role="menuitemradio"
    aria-checked={isChosen}
    title={title}
    onClick={onChoose}
    className={cx(
      'flex min-h-8 items-center gap-2 rounded-lg px-2 text-left text-xs hover:bg-text/8',
      isChosen && 'text-accent',
    )}
  >
    {children}
  </button>
)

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

interface PromptBoxProps {
  spec: GenerationToolSpec
  prompt: string
  onPrompt: (text: string) => void
  attachment: GenerationAttachment | null
  onPick: () => void
  onDetach: () => void
  options: readonly ModelOption[]
  model: string | null
  onModel: (id: string) => void
  ratio: string
  onRatio: (id: string) => void
  duration: number
  onDuration: (seconds: number) => void
  running: boolean
  canSend: boolean
  onSend: () => void
}

export function GenerationPromptBox(props: PromptBoxProps) {
  const { spec, prompt, attachment, options, model, ratio, duration, running, canSend, onSend } = props
  const { rootRef, isOpen, toggle, close } = useSinglePopover()
  const field = useRef<HTMLTextAreaElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const box = field.current!
    box.style.height = 'auto'
    box.style.height = `${Math.min(PROMPT_BOX_MAX_HEIGHT, Math.max(32, box.scrollHeight))}px`
  }, [prompt])
  const chosen = options.find(({ id }) => id === model)
  const [shortest, longest] = [chosen?.minDuration ?? 2, chosen?.maxDuration ?? 10]
  const setDuration = (seconds: number) => props.onDuration(Math.min(longest, Math.max(shortest, seconds)))

  return (
    <div
      ref={rootRef}
      className="flex flex-col gap-1 rounded-xl bg-text/5 p-2 focus-within:outline focus-within:outline-accent"
    >
      <textarea
        ref={field}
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
        className="resize-none bg-transparent px-1 py-1.5 text-[13px] outline-none placeholder:text-muted"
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
        {spec.model && options.length > 1 && (
          <div className="relative min-w-0">
            <button
              type="button"
              aria-haspopup="menu"
              aria-expanded={isOpen('model')}
              title={spec.model.label}
              onClick={() => toggle('model')}
              className="flex h-7 max-w-44 items-center gap-1 rounded-full px-2 text-muted text-xs hover:bg-text/8 hover:text-text"
            >
              <span className="truncate">{chosen?.name ?? spec.model.label}</span>
              <Icon name="expand_more" size={14} />
            </button>
            {isOpen('model') && (
              <Menu label={spec.model.label}>
                {options.map(({ id, name, desc, badge }) => (
                  <Choice
                    key={id}
                    isChosen={id === model}
                    title={desc}
                    onChoose={() => {
                      props.onModel(id)
                      close()
                    }}
                  >
                    <span className="min-w-0 flex-1 truncate">{name}</span>
                    {badge && <span className="rounded bg-text/10 px-1 text-[11px] text-muted">{badge}</span>}
                  </Choice>
                ))}
              </Menu>
            )}
          </div>
        )}
        {spec.ratio && (
          <div className="relative">
            <IconButton
              icon="aspect_ratio"
              size="xs"
              title={`${spec.ratio.title}: ${ratio}`}
              onClick={() => toggle('ratio')}
            />
            {isOpen('ratio') && (
              <Menu label={spec.ratio.title}>
                {spec.ratio.options.map(({ id, label, hint }) => (
                  <Choice
                    key={id}
                    isChosen={id === ratio}
                    onChoose={() => {
                      props.onRatio(id)
                      close()
                    }}
                  >
                    <span className="flex-1">{label}</span>
                    <span className="text-muted">{hint}</span>
                  </Choice>
                ))}
              </Menu>
            )}
          </div>
        )}
        {spec.duration && (
          <div className="relative">
            <IconButton
              icon="timer"
              size="xs"
              title={`${spec.duration.title}: ${duration}s`}
              onClick={() => toggle('duration')}
            />
            {isOpen('duration') && (
              <Menu label={spec.duration.title}>
                <div className="flex items-center gap-2 p-2">
                  <div className="min-w-0 flex-1">
                    <Slider
                      label={spec.duration.title}
                      value={duration}
                      min={shortest}
                      max={longest}
                      step={1}
                      onChange={setDuration}
                    />
                  </div>
                  <InlineNumberField
                    value={duration}
                    min={shortest}
                    max={longest}
                    step={1}
                    unit="s"
                    onChange={setDuration}
                  />
                </div>
              </Menu>
            )}
          </div>
        )}
        <IconButton
          icon={running ? 'progress_activity' : 'arrow_upward'}
          size="xs"
          active={canSend}
          disabled={!canSend}
          title={running ? 'Läuft…' : 'Senden (Enter)'}
          aria-label="Senden"
          className={running ? 'animate-spin' : undefined}
          onClick={onSend}
        />
      </div>
    </div>
  )
}
