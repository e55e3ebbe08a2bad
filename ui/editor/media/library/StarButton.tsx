import { cx, IconButton } from '@/ui/shell/kit'

interface StarButtonProps {
  isOn: boolean
  onToggle: () => void
  /** On a picture: seen while the pointer is over its tile, or when it is set. */
  onPicture?: boolean
  title?: string
}

export function StarButton({ isOn, onToggle, onPicture, title }: StarButtonProps) {
  const label = title ?? (isOn ? 'Aus Favoriten entfernen' : 'Zu Favoriten hinzufügen')
  return (
    <IconButton
      icon="star"
      size="xs"
      iconSize={14}
      filled={isOn}
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      onClick={(event) => {
        event.stopPropagation()
        onToggle()
      }}
      className={cx(
        isOn && 'text-warning!',
        onPicture && 'absolute! top-1 right-1 size-6! bg-scrim',
        onPicture && !isOn && 'opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100',
      )}
    />
  )
}
