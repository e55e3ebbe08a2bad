export const UNHANDLED_LABELS: Record<string, string> = {}
