export const Separator = () => <span className="mx-1 h-4 w-px shrink-0 bg-line" />
