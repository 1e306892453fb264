import { NetworkScore } from '@/shared/constants'

const { UNKNOWN, GOOD, BAD, VERYBAD, UNAVAILABLE } = NetworkScore
const scores = [UNKNOWN, GOOD, GOOD, BAD, BAD, VERYBAD, UNAVAILABLE]

/** By the engine's quality value, 1 to 6. */
export const networkScore = (quality: unknown): NetworkScore => scores[Number(quality)] ?? UNKNOWN
