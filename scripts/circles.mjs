/** Whatever leads in a circle, by the shortest way and told once. `ways` says where each one leads. */
export function circlesIn(ways) {
  const left = new Map(ways)
  // Whatever leads nowhere else is in no circle.
  for (let before = 0; before !== left.size; ) {
    before = left.size
    for (const [one, next] of left) if (![...next.keys()].some((other) => left.has(other))) left.delete(one)
  }
  const circles = []
  const told = new Set()
  for (const one of [...left.keys()].sort()) {
    const circle = told.has(one) ? null : circleFrom(one, left)
    if (!circle || circle.some((member) => told.has(member))) continue
    for (const member of circle) told.add(member)
    circles.push(circle)
  }
  return circles
}

function circleFrom(start, ways) {
  const cameFrom = new Map()
  const next = [start]
  for (const one of next)
    for (const other of ways.get(one)?.keys() ?? []) {
      if (other === start) {
        const circle = [one]
        while (circle[0] !== start) circle.unshift(cameFrom.get(circle[0]))
        return circle
      }
      if (cameFrom.has(other)) continue
      cameFrom.set(other, one)
      next.push(other)
    }
  return null
}
