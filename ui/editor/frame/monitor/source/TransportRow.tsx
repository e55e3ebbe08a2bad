import type { SourceMarks } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { useRunCommand } from '@/ui/editor/commands'
import { useStoreSelector } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { Icon, SmallButton } from '@/ui/shell/kit'
import { CommandButton } from '../CommandButton'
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
  const text = useStoreSelector(transport.view, ({ time }) => formatTimecode(time, transport.fps))
  return (
    <span className="mr-1 font-mono text-accent text-xs tabular-nums" data-testid="source-timecode">
      {text}
    </span>
  )
}

function PlayButton({ transport }: { transport: SourceTransport }) {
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

interface TransportRowProps {
  transport: SourceTransport
  duration: number
  marks: SourceMarks
}

export function TransportRow({ transport, duration, marks }: TransportRowProps) {
  const run = useRunCommand()
  const withKey = useWithKey()
  const marked = Math.max(0, (marks.out ?? duration) - (marks.in ?? 0))
  return (
    <div className="flex h-10 shrink-0 items-center gap-0.5 overflow-hidden px-2">
      <SourceTime transport={transport} />
      <CommandButton
        icon="first_page"
        size="xs"
        active={marks.in != null}
        command="source.setIn"
        title="In-Punkt setzen"
      />
      <CommandButton
        icon="last_page"
        size="xs"
        active={marks.out != null}
        command="source.setOut"
        title="Out-Punkt setzen"
      />
      <CommandButton
        icon="chevron_left"
        size="xs"
        command="source.prevFrame"
        title="Ein Frame zurück"
        className="@max-xs:hidden"
      />
      <PlayButton transport={transport} />
      <CommandButton
        icon="chevron_right"
        size="xs"
        command="source.nextFrame"
        title="Ein Frame vor"
        className="@max-xs:hidden"
      />
      <span
        title="Länge des markierten Bereichs"
        className="px-1 font-mono text-[11px] text-muted tabular-nums @max-sm:hidden"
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
