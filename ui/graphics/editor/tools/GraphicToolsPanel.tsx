/*
 * Draws the graphic editor's tools as toggle buttons, either as a panel of columns or as one row
 * with an overflow menu. The tool in hand lives in the graphic view store: the buttons and the
 * menu read it from there and write a new id back, so both layouts stay in step. The row measures
 * its own width, lets fittingTools split the tools by it, and disappears while the dock shows the
 * tools panel.
 */
import { cx, IconButton, MenuButton, useElementWidth } from '@/ui/shell/kit'
import { graphicViewStore, isPanelShown, useGraphicView } from '../view'
import { fittingTools, GRAPHIC_TOOLS, type ToolEntry, toolKey } from './tools'

interface ToolButtonsProps {
  tools?: readonly (readonly ToolEntry[])[]
  isRow?: boolean
  className?: string
}

function ToolButtons({ tools = GRAPHIC_TOOLS, isRow = false, className }: ToolButtonsProps) {
  const current = useGraphicView((view) => view.tool)
  return (
    <div
      role="toolbar"
      aria-label="Werkzeuge"
      aria-orientation={isRow ? 'horizontal' : 'vertical'}
      className={cx('flex items-center', className)}
    >
      {tools.map((group, index) => (
        <div key={group[0]!.id} className={cx('flex items-center', !isRow && 'flex-col')}>
          {index > 0 && <span className={isRow ? 'mx-1 h-5 w-px bg-line' : 'my-1.5 h-px w-6 bg-line'} />}
          {group.map((tool) => {
            const key = toolKey(tool)
            return (
              <IconButton
                key={tool.id}
                icon={tool.icon}
                size={isRow ? 'xs' : undefined}
                pressed={tool.id === current}
                aria-label={tool.label}
                title={key ? `${tool.label} (${key})` : tool.label}
                onClick={() => graphicViewStore.set({ tool: tool.id })}
              />
            )
          })}
        </div>
      ))}
    </div>
  )
}

export const GraphicToolsPanel = () => (
  <ToolButtons className="min-h-0 flex-1 flex-col flex-wrap content-start gap-x-2 overflow-x-auto px-1.5 py-1.5" />
)

/** Those that the row has no room for. */
function FurtherTools({ tools }: { tools: readonly ToolEntry[] }) {
  // Marks the menu button as active when the tool in hand is among the hidden ones, since no
  // button in the row is pressed then.
  const current = useGraphicView((view) => view.tool)
  return (
    <MenuButton
      title="Weitere Werkzeuge"
      icon="more_horiz"
      size="xs"
      active={tools.some(({ id }) => id === current)}
      entries={tools.map((tool) => ({
        label: tool.label,
        icon: tool.icon,
        hint: toolKey(tool),
        checked: tool.id === current,
        onSelect: () => graphicViewStore.set({ tool: tool.id }),
      }))}
    />
  )
}

/** The same tools above the picture, unless their panel shows them. */
export function ToolsRow() {
  const isElsewhere = useGraphicView(({ dock }) => isPanelShown(dock, 'tools'))
  // Must stay above the early return, because React needs the same hooks in the same order at
  // every render.
  const [row, width] = useElementWidth()
  if (isElsewhere) return null
  // At 300 pixels eight tools become buttons, and mask and text go to the menu.
  const { shown, hidden } = fittingTools(width)
  return (
    <div ref={row} className="ml-1 flex min-w-8 flex-1 items-center overflow-x-clip">
      <ToolButtons isRow tools={shown} className="border-line border-l pl-2" />
      {hidden.length > 0 && <FurtherTools tools={hidden} />}
    </div>
  )
}
