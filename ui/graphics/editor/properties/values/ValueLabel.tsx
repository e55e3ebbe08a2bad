/**
 * Takes the room left in its row; the tooltip keeps a name that is cut off.
 */
export const ValueLabel = ({ name }: { name: string }) => (
  <span title={name} className="min-w-0 flex-1 truncate text-muted text-xs">
    {name}
  </span>
)
