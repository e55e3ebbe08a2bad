/*
 * Draws the column beside the graph in which curves are shown or hidden. It keeps no state: which
 * entries are hidden comes from the caller, and a press only reports the id of the entry.
 */
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { CURVE_COLOURS, colourOf } from '../model/colours'
import type { GraphEntry } from '../model/entries'

/**
 * `hidden` lists the exceptions, so an entry that has just turned up starts out shown.
 */
interface EntryListProps {
  entries: readonly GraphEntry[]
  hidden: ReadonlySet<string>
  onToggle: (id: string) => void
}

/**
 * A layer's name is printed where the layer differs from that of the entry before, so entries of
 * one layer must stand in a row, or its name appears again. The dots show the colours of the
 * entry's curves and stop at the number of colours there are.
 */
export const EntryList = ({ entries, hidden, onToggle }: EntryListProps) => (
  <div className="w-44 shrink-0 overflow-y-auto border-line border-r p-1 text-xs">
    {entries.map(({ id, layerId, layerName, name, dims }, index) => {
      const isShown = !hidden.has(id)
      return (
        <div key={id}>
          {layerId !== entries[index - 1]?.layerId && (
            <h3
              title={layerName}
              className="truncate px-1.5 pt-1.5 pb-0.5 font-medium text-[11px] text-muted"
            >
              {layerName}
            </h3>
          )}
          <PlainButton
            aria-pressed={isShown}
            title={isShown ? 'Ausblenden' : 'Einblenden'}
            onClick={() => onToggle(id)}
            className={cx(
              'flex h-7 w-full items-center gap-1.5 rounded px-1.5 text-left hover:bg-text/5',
              !isShown && 'text-muted opacity-60',
            )}
          >
            {Array.from({ length: Math.min(dims, CURVE_COLOURS.length) }, (_, dim) => (
              <span
                key={dim}
                className="size-1.5 shrink-0 rounded-full"
                style={{ background: colourOf(dim) }}
              />
            ))}
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <Icon name={isShown ? 'visibility' : 'visibility_off'} size={14} className="text-muted" />
          </PlainButton>
        </div>
      )
    })}
  </div>
)
