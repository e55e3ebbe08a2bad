/*
 * Sets alignment, indents and paragraph spacing of the selected texts. Plain alignment works on
 * every editable text, while justification and the spaces need a text with a box. The panel
 * therefore keeps two sets of shared values, one of all shown texts and one of the boxed ones, and
 * passes isParagraphText to the setter so that the others stay untouched. A note explains when
 * this limit matters.
 */
import { TEXT_FIELD_LABELS, type TextAlign } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { Icon, IconButton } from '@/ui/shell/kit'
import { ALIGN_OPTIONS } from '../properties'
import { TextNumberRow } from './TextNumberRow'
import { TextPanelFrame } from './TextPanelFrame'
import { isParagraphText, sharedStyle, useTextPanelTargets } from './targets'

/** Of a text, or of the last line of a justified one. */
const ICONS: Partial<Record<string, string>> = {
  left: 'format_align_left',
  center: 'format_align_center',
  right: 'format_align_right',
}

/**
 * The rows appear in this order.
 */
const SPACES = ['indentLeft', 'indentRight', 'indentFirst', 'spaceBefore', 'spaceAfter'] as const

function AlignIcon({ align }: { align: TextAlign }) {
  // 'justifyLeft' becomes 'left' and finds that icon; 'justifyAll' becomes 'all', finds none and
  // falls back to the fully justified one.
  const icon = ICONS[align.replace('justify', '').toLowerCase()] ?? 'format_align_justify'
  // One icon is enough here. The other justified kinds are put together from two: full lines on
  // top, and below them a strip cut from the icon of the last line's alignment.
  if (align in ICONS || align === 'justifyAll') return <Icon name={icon} size={16} />
  return (
    <span className="relative block size-4">
      <Icon name="format_align_justify" size={16} className="absolute inset-0 [clip-path:inset(0_0_25%_0)]" />
      {/* Its short line, moved down to where the last one stands. */}
      <Icon
        name={icon}
        size={16}
        className="absolute inset-0 translate-y-1/6 [clip-path:inset(58%_0_25%_0)]"
      />
    </span>
  )
}

/** Alignment and spaces of the selected texts. */
export function ParagraphPanel() {
  const { targets, styles, shared, locked, set } = useTextPanelTargets()
  const framed = styles.filter(isParagraphText)
  const hasFramed = framed.length > 0
  // Texts without a box would otherwise make a value look mixed although the edit never reaches
  // them. With no boxed text at all, the values are undefined and not mixed, so no justified
  // button is pressed.
  const inFrames = sharedStyle(framed)
  // With three texts of which two have a box, the controls work and the note says whom they reach.
  const isPartly = hasFramed && framed.length < styles.length
  const note = isPartly
    ? 'Gilt nur für die Ebenen mit Absatztext'
    : hasFramed
      ? null
      : 'Nur für Absatztext: Ziehe mit dem Textwerkzeug einen Rahmen auf'
  const explained = note && <p className="text-[11px] text-muted">{note}</p>

  const alignButton = (align: TextAlign) => {
    const isJustified = align.startsWith('justify')
    const common = isJustified ? inFrames.align : shared.align
    const isOn = !common.mixed && common.value === align
    const title = ALIGN_OPTIONS.find(({ value }) => value === align)?.title ?? align
    const cannot = isJustified && !hasFramed
    return (
      <IconButton
        key={align}
        size="xs"
        pressed={isOn}
        aria-label={title}
        title={cannot ? `${title} · Nur für Absatztext` : title}
        disabled={locked || cannot}
        onClick={() => {
          // A click on the pressed button writes nothing. The undefined third argument lets set
          // use its default coalesce key.
          if (!isOn) set('align', align, undefined, isJustified ? isParagraphText : undefined)
        }}
      >
        <AlignIcon align={align} />
      </IconButton>
    )
  }

  return (
    <TextPanelFrame title="Absatz" icon="format_align_left" targets={targets}>
      <CollapsibleSection title={TEXT_FIELD_LABELS.align}>
        <div
          role="toolbar"
          aria-label={TEXT_FIELD_LABELS.align}
          className="flex flex-wrap items-center gap-0.5"
        >
          {(['left', 'center', 'right'] as const).map(alignButton)}
          <span className="mx-1 h-5 w-px bg-line" />
          {(['justifyLeft', 'justifyCenter', 'justifyRight', 'justifyAll'] as const).map(alignButton)}
        </div>
        {explained}
      </CollapsibleSection>
      <CollapsibleSection title="Einzüge und Abstände">
        {SPACES.map((field) => (
          <TextNumberRow
            key={field}
            field={field}
            shared={hasFramed ? inFrames : shared}
            set={set}
            disabled={locked || !hasFramed}
            title={note ?? undefined}
            filter={isParagraphText}
          />
        ))}
        {explained}
      </CollapsibleSection>
    </TextPanelFrame>
  )
}
