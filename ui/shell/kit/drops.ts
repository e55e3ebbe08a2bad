/** What a place that takes drops says while something is held over it. Browsers refuse quick drops when only the second of these answers. */
export const whileHeld = <Handler>(hold: Handler) => ({ onDragEnter: hold, onDragOver: hold })
