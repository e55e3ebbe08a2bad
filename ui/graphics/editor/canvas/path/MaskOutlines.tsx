/*
 * Draws the masks of one layer as dashed lines over the viewport and turns a press on such a line
 * into the start of a path edit. Each mask is resolved at the current time to a path and a matrix
 * into viewport pixels; a mask that resolves to no path is left out. The press only writes the
 * layer and item path to the view store.
 */
import { findGroup, type GraphicLayer, mat3TransformPoint } from '@/common/graphics'
import { graphicViewStore } from '../../view'
import { pathData } from '../draw/penPath'
import { useStage } from '../stage'
import { resolveEditedPath } from './editedItem'

/** Where the masks of the chosen layer run; a click on one opens its points. */
export function MaskOutlines({ layer }: { layer: GraphicLayer }) {
  const { comp, time, place } = useStage()
  const masks = findGroup(layer.root, 'masks')?.children ?? []
  if (masks.length === 0) return null
  return (
    <svg aria-hidden="true" className="pointer-events-none absolute inset-0 h-full w-full overflow-visible">
      {masks.map(({ matchName, name }) => {
        const itemPath = `masks/${matchName}`
        const edited = resolveEditedPath(comp, layer, itemPath, time, place)
        if (!edited) return null
        // The points are transformed before the line is built, so dashes and stroke widths stay in
        // viewport pixels at any zoom.
        const line = pathData(edited.path, (point) => mat3TransformPoint(edited.matrix, point))
        return (
          <g key={matchName} data-mask-outline={name}>
            <path d={line} className="fill-none stroke-warning" strokeDasharray="4 3" />
            <path
              d={line}
              className="cursor-pointer fill-none stroke-transparent"
              style={{ pointerEvents: 'stroke' }}
              strokeWidth={10}
              onPointerDown={(event) => {
                // Returning before stopPropagation lets other buttons, and presses on a locked
                // layer, go on to the elements around the outline.
                if (event.button !== 0 || layer.switches.locked) return
                event.stopPropagation()
                graphicViewStore.set({ editingPath: { layerId: layer.id, itemPath } })
              }}
            />
          </g>
        )
      })}
    </svg>
  )
}
