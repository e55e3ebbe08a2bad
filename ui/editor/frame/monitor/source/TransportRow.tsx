/*
 * Offers the controls under the source picture. A typed time goes straight to the transport, while
 * the buttons run named commands, so what they do is decided where those commands are handled. The
 * parts that change during playback read the transport's view themselves, which spares the row
 * from following every tick.
 */
import { useState } from 'react'
import type { CommandId } from '@/common/menu'
import { formatTimecode, parseTimeInput } from '@/common/time'
import { useRunCommand } from '@/ui/editor/commands'
import { TextEntry } from '@/ui/editor/kit'
import { useStoreSelector } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { Icon, PlainButton, SmallButton } from '@/ui/shell/kit'
import { CommandButton } from '../CommandButton'
import type { SourceScrubBarProps } from './ScrubBar'
import type { SourceTransport } from './transport'

/** Where there is little room they show their icons only. */
const PLACE_BUTTONS = [
  {
    command: 'timeline.insert',
    label: 'Einfügen',
    icon: 'keyboard_tab',
    title: 'In die Timeline einfügen — schiebt nachfolgende Clips',
    variant: 'secondary',
  },
  {
    command: 'timeline.overwrite',
    label: 'Überschreiben',
    icon: 'vertical_align_bottom',
    title: 'Timeline überschreiben',
    variant: 'primary',
  },
] as const

function SourceTime({ transport }: { transport: SourceTransport }) {
  // The selector gives the text and not the time, so ticks within one frame yield the same value:
  // at 25 fps, 2.00 and 2.01 seconds read alike.
  const text = useStoreSelector(transport.view, ({ time }) => formatTimecode(time, transport.fps))
  const [isEditing, setEditing] = useState(false)
  const shared = 'mr-1 shrink-0 font-mono text-xs tabular-nums'
  // The field starts with the time shown when it opened. An entry that can't be read as a time
  // reaches seek as NaN, so seek has to cope with that.
  if (isEditing)
    return (
      <TextEntry
        initial={text}
        label="Zeit im Medium"
        onCommit={(entered) => transport.seek(parseTimeInput(entered, transport.fps) ?? Number.NaN)}
        onClose={({ target, relatedTarget }) => {
          // A missing relatedTarget means that focus went to nothing else, as after a key that
          // closes the field. The nearest shortcut scope, here the monitor's frame, then takes it
          // back.
          setEditing(false)
          // The next keys are meant for this monitor, unless somebody went on to something else.
          if (!relatedTarget)
            target.closest<HTMLElement>('[data-shortcut-scope]')?.focus({ preventScroll: true })
        }}
        className={`h-6 w-24 px-1 ${shared}`}
      />
    )
  // A click's detail counts the clicks: 1 for a single one, 2 for the second of a double click and
  // 0 from the keyboard. Everything but 1 opens the field.
  return (
    <PlainButton
      title="Doppelklick, um eine Zeit einzugeben"
      // The second click, or Enter.
      onClick={({ detail }) => detail !== 1 && setEditing(true)}
      className={`text-accent ${shared}`}
      data-testid="source-timecode"
    >
      {text}
    </PlainButton>
  )
}

function PlayButton({ transport }: { transport: SourceTransport }) {
  // Backwards counts as playing too, since its rate is below 0 and not equal to it.
  const playing = useStoreSelector(transport.view, ({ rate }) => rate !== 0)
  return (
    <CommandButton
      icon={playing ? 'pause' : 'play_arrow'}
      size="xs"
      active={playing}
      command="source.play"
      title={playing ? 'Pause' : 'Abspielen'}
    />
  )
}

/**
 * The width meant is that of the monitor's frame, which is the container, and not the window's.
 */
const WHERE_WIDE = { className: '@max-xs:hidden' }
/**
 * What is in look is spread last, so it would win over the values before it.
 */
const button = (
  command: CommandId,
  icon: string,
  title: string,
  look: { active?: boolean; className?: string },
) => <CommandButton size="xs" {...{ command, icon, title, ...look }} />

export function TransportRow({ transport, duration, marks }: SourceScrubBarProps) {
  const run = useRunCommand()
  const withKey = useWithKey()
  // A missing mark stands at the medium's end on its side: in at 3, no out and a length of 10
  // gives 7. An out before the in, such as 8 and 5, gives 0 and not -3.
  const marked = Math.max(0, (marks.out ?? duration) - (marks.in ?? 0))
  return (
    <div className="flex h-10 shrink-0 items-center gap-0.5 overflow-hidden px-2">
      <SourceTime transport={transport} />
      {button('source.setIn', 'first_page', 'In-Punkt setzen', { active: marks.in != null })}
      {button('source.setOut', 'last_page', 'Out-Punkt setzen', { active: marks.out != null })}
      {button('source.prevFrame', 'chevron_left', 'Ein Frame zurück', WHERE_WIDE)}
      <PlayButton transport={transport} />
      {button('source.nextFrame', 'chevron_right', 'Ein Frame vor', WHERE_WIDE)}
      <span
        title="Länge des markierten Bereichs"
        className="px-1 font-mono text-[11px] text-muted tabular-nums @max-md:hidden"
        data-testid="source-range"
      >
        {formatTimecode(marked, transport.fps)}
      </span>
      <span className="ml-auto" />
      {PLACE_BUTTONS.map(({ command, label, icon, title, variant }) => (
        <SmallButton
          key={command}
          variant={variant}
          title={withKey(title, command)}
          aria-label={withKey(label, command)}
          className="@max-xl:px-2!"
          onClick={() => run(command)}
        >
          <Icon name={icon} size={16} className="@xl:hidden" />
          <span className="@max-xl:hidden">{withKey(label, command)}</span>
        </SmallButton>
      ))}
    </div>
  )
}
