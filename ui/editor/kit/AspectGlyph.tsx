/** A frame of the given proportions, as an icon. */
export const AspectGlyph = ({ w, h, size = 14 }: { w?: number; h?: number; size?: number }) => {
  const ratio = (w || 1) / (h || 1)
  return (
    <span className="flex shrink-0 items-center justify-center" style={{ width: size, height: size }}>
      <span
        className="rounded-[1px] border border-current"
        style={ratio >= 1 ? { width: size, height: size / ratio } : { width: size * ratio, height: size }}
      />
    </span>
  )
}
