let requests = 0

export const nextRequestId = (): string => `autovideo_${Date.now()}_${++requests}`
