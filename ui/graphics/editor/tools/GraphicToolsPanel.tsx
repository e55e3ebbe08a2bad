import { cx, IconButton } from '@/ui/shell/kit'
import { graphicViewStore, isPanelShown, useGraphicView } from '../view'
import { GRAPHIC_TOOLS, toolKey } from './tools'

interface ToolButtonsProps {
  isRow?: boolean
  className?: string
}

function ToolButtons({ isRow = false, className }: ToolButtonsProps) {
  const current = useGraphicView((view) => view.tool)
  return (
    <div
      role="toolbar"
      aria-label="Werkzeuge"
      aria-orientation={isRow ? 'horizontal' : 'vertical'}
      className={cx('flex items-center', className)}
    >
      {GRAPHIC_TOOLS.map((group, index) => (
        <div key={group[0]!.id} className={cx('flex items-center', !isRow && 'flex-col')}>
          {index > 0 && <span className={isRow ? 'mx-1 h-5 w-px bg-line' : 'my-1.5 h-px w-6 bg-line'} />}
          {group.map((tool) => {
            const key = toolKey(tool)
            return (
              <IconButton
                key={tool.id}
                icon={tool.icon}
                size={isRow ? 'xs' : undefined}
                active={tool.id === current}
                aria-pressed={tool.id === current}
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

/** The same tools above the picture, unless their panel shows them. */
export function ToolsRow() {
  const isElsewhere = useGraphicView(({ dock }) => isPanelShown(dock, 'tools'))
  return isElsewhere ? null : (
    <ToolButtons isRow className="no-scrollbar ml-1 min-w-0 overflow-x-auto border-line border-l pl-2" />
  )
}
