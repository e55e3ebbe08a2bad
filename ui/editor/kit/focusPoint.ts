/**
 * Gives a point of a graph the keyboard once it is drawn, or the graph itself where one is gone: Delete would mean the
 * clip otherwise. The points carry `data-point`.
 */
export function focusPoint(graph: SVGSVGElement, index: number | null) {
  graph.focus({ preventScroll: true })
  if (index === null) return
  requestAnimationFrame(() =>
    graph.querySelector<SVGElement>(`[data-point="${index}"]`)?.focus({ preventScroll: true }),
  )
}
