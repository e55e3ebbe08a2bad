import { IconButton } from '@/ui/shell/kit'
import { graphicViewStore, useGraphicView } from '../view'
import { GRAPHIC_TOOLS, toolKey } from './tools'

export function GraphicToolsPanel() {
  const current = useGraphicView((view) => view.tool)
  return (
    <div
      role="toolbar"
      aria-label="Werkzeuge"
      aria-orientation="vertical"
      className="flex min-h-0 flex-1 flex-col flex-wrap content-start items-center gap-x-2 overflow-x-auto px-1.5 py-1.5"
    >
      {GRAPHIC_TOOLS.map((group, index) => (
        <div key={group[0]!.id} className="flex flex-col items-center">
          {index > 0 && <span className="my-1.5 h-px w-6 bg-line" />}
          {group.map((tool) => {
            const key = toolKey(tool)
            return (
              <IconButton
                key={tool.id}
                icon={tool.icon}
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
