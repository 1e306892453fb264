/** How the companion's figure moves. Both skins move alike. */

export type FigurePart =
  /** All that stands on the ground: the figure and its shadow. */
  | 'place'
  | 'shadow'
  | 'figure'
  | 'antenna'
  | 'glow'
  | 'face'
  | 'eyes'
  | 'mouth'
  | 'left-arm'
  | 'right-arm'
  | 'thoughts'
  | 'sparkles'

/**
 * The moment, from 0 to 1, then a transform, an opacity, and the easing towards the next step. After the last step
 * the part is at rest.
 */
export type Step = [offset: number, transform: string, opacity?: number, easing?: string]

/** In a jump, a step from which the figure rises, the slower the higher it is. */
const rise = (offset: number, transform: string): Step => [
  offset,
  transform,
  undefined,
  'cubic-bezier(0.2, 0.6, 0.5, 1)',
]
/** A step from which it falls. */
const fall = (offset: number, transform: string): Step => [
  offset,
  transform,
  undefined,
  'cubic-bezier(0.5, 0, 0.8, 0.4)',
]

export interface FigureAnimation {
  /** In milliseconds. */
  duration: number
  /** Shows the steps without movement between them. A blink repeats for the whole lesson, and each frame costs. */
  isStepped?: true
  parts: Partial<Record<FigurePart, Step[]>>
}

const closed = 'scaleY(0.14)'
const blinkAt = (...moments: number[]): Step[] =>
  moments.flatMap((at): Step[] => [
    [at - 0.03, 'none'],
    [at, closed],
    [at + 0.04, 'none'],
  ])

/** The arm on that side (1 for the right one), stretched out and raised to an angle above its rest. */
const raised = (side: 1 | -1, angle: number) =>
  `translate(${side * 6}px, -7px) rotate(${side * -angle}deg) scale(1.35)`

/** Raises the arm, waves twice and lowers it. */
const waveAt = (side: 1 | -1, start: number, end: number): Step[] =>
  [0, 100, 52, 100, 52, 100]
    .map((angle, n): Step => [start + (n * (end - start)) / 6, angle ? raised(side, angle) : 'none'])
    .concat([[end, 'none']])

/**
 * The way back from the edge is one jump in two animations: the figure at the edge leaves, and after 150 ms the logo
 * goes on from there. `side` is 1 for the right edge. Both figures are drawn in the logo's place; at the edge they
 * stand 10 units higher.
 */
const leaveEdge = (side: 1 | -1): FigureAnimation => ({
  duration: 180,
  parts: {
    place: [
      [0, `translate(${side * (side === 1 ? 74 : 82)}px, 0)`, 1, 'linear'],
      [1, `translate(${side * 54}px, 0)`],
    ],
    figure: [rise(0, `rotate(${side * -24}deg)`), [1, `translate(0, -16px) rotate(${side * -13}deg)`]],
    shadow: [
      [0, 'scale(0.6)', 0],
      [1, 'scale(0.6)', 0.5],
    ],
  },
})

const returnFrom = (side: 1 | -1): FigureAnimation => ({
  duration: 1700,
  parts: {
    place: [
      [0, `translate(${side * 57}px, 0)`, 1, 'linear'],
      [0.22, 'none'],
    ],
    figure: [
      fall(0, `translate(0, -26px) rotate(${side * -13}deg)`),
      rise(0.22, 'scale(1.1, 0.88)'),
      fall(0.31, 'translate(0, -6px) scale(0.97, 1.04)'),
      [0.4, 'scale(1.03, 0.97)'],
      [0.47, 'none'],
    ],
    shadow: [
      [0, 'scale(0.6)', 0.5],
      [0.22, 'none', 1],
    ],
    antenna: [
      [0, `rotate(${side * 18}deg)`],
      [0.26, `rotate(${side * -22}deg)`],
      [0.4, `rotate(${side * 12}deg)`],
      [0.54, 'none'],
    ],
    eyes: blinkAt(0.62, 0.76),
    [side === 1 ? 'left-arm' : 'right-arm']: waveAt(side === 1 ? -1 : 1, 0.42, 0.92),
  },
})

export const AnimationList = {
  /** Jumps in, looks around and waves. */
  WAKE_UP: {
    duration: 3200,
    parts: {
      figure: [
        rise(0, 'translate(0, 46px) scale(0.1)'),
        fall(0.12, 'translate(0, -26px) scale(0.94, 1.1)'),
        rise(0.2, 'scale(1.12, 0.86)'),
        fall(0.26, 'translate(0, -7px) scale(0.97, 1.04)'),
        [0.32, 'scale(1.03, 0.97)'],
        [0.36, 'none'],
        [0.48, 'none'],
        [0.54, 'rotate(-5deg)'],
        [0.84, 'rotate(-5deg)'],
        [0.92, 'none'],
      ],
      shadow: [
        [0, 'scale(0)', 0],
        [0.12, 'scale(0.6)', 0.5],
        [0.2, 'scale(1.1)', 1],
        [0.32, 'none', 1],
      ],
      antenna: [
        [0.12, 'rotate(-22deg)'],
        [0.22, 'rotate(24deg)'],
        [0.3, 'rotate(-14deg)'],
        [0.38, 'rotate(7deg)'],
        [0.46, 'none'],
      ],
      face: [
        [0.3, 'none'],
        [0.35, 'translate(-6px, 0)'],
        [0.41, 'translate(-6px, 0)'],
        [0.45, 'translate(6px, 0)'],
        [0.51, 'translate(6px, 0)'],
        [0.56, 'none'],
      ],
      eyes: blinkAt(0.43, 0.86),
      mouth: [
        [0.54, 'none'],
        [0.58, 'scale(1.3, 1.9)'],
        [0.84, 'scale(1.3, 1.9)'],
        [0.9, 'none'],
      ],
      'right-arm': waveAt(1, 0.5, 0.9),
      sparkles: [
        [0.14, 'scale(0.5)', 0],
        [0.22, 'scale(1)', 1],
        [0.34, 'scale(1.15)', 0],
      ],
    },
  },
  /** Two happy jumps with both arms up. */
  WAKE_UP_AGAIN: {
    duration: 2000,
    parts: {
      figure: [
        [0, 'none'],
        rise(0.08, 'scale(1.1, 0.86)'),
        fall(0.2, 'translate(0, -24px) scale(0.95, 1.07)'),
        rise(0.32, 'scale(1.12, 0.86)'),
        fall(0.43, 'translate(0, -18px) scale(0.96, 1.05)'),
        [0.54, 'scale(1.1, 0.9)'],
        [0.62, 'scale(0.98, 1.02)'],
        [0.7, 'none'],
      ],
      shadow: [
        [0.08, 'none', 1],
        [0.2, 'scale(0.6)', 0.5],
        [0.32, 'none', 1],
        [0.44, 'scale(0.7)', 0.6],
        [0.56, 'none', 1],
      ],
      antenna: [
        [0.08, 'none'],
        [0.2, 'rotate(-16deg)'],
        [0.32, 'rotate(22deg)'],
        [0.44, 'rotate(-16deg)'],
        [0.58, 'rotate(16deg)'],
        [0.72, 'none'],
      ],
      mouth: [
        [0.06, 'none'],
        [0.14, 'scale(1.4, 2)'],
        [0.66, 'scale(1.4, 2)'],
        [0.76, 'none'],
      ],
      'left-arm': [
        [0.06, 'none'],
        [0.18, raised(-1, 95)],
        [0.32, raised(-1, 70)],
        [0.44, raised(-1, 105)],
        [0.56, raised(-1, 72)],
        [0.72, 'none'],
      ],
      'right-arm': [
        [0.06, 'none'],
        [0.18, raised(1, 95)],
        [0.32, raised(1, 70)],
        [0.44, raised(1, 105)],
        [0.56, raised(1, 72)],
        [0.72, 'none'],
      ],
      eyes: blinkAt(0.82),
      sparkles: [
        [0.1, 'scale(0.6)', 0],
        [0.24, 'scale(1)', 1],
        [0.4, 'scale(0.9) rotate(8deg)', 0.5],
        [0.5, 'scale(1.1) rotate(0deg)', 1],
        [0.7, 'scale(1.2)', 0],
      ],
    },
  },
  DOUBLE_BLINK: {
    duration: 440,
    isStepped: true,
    parts: {
      eyes: [
        [0, closed],
        [0.3, 'none'],
        [0.68, closed],
      ],
    },
  },
  BLINK: { duration: 140, isStepped: true, parts: { eyes: [[0, closed]] } },
  /** Folds its arms, looks up and has an idea. */
  PONDER_WITH_ARMS_FOLDED: {
    duration: 4400,
    parts: {
      figure: [
        [0, 'none'],
        [0.12, 'rotate(-6deg)'],
        [0.4, 'rotate(-6deg)'],
        [0.5, 'rotate(5deg)'],
        [0.74, 'rotate(5deg)'],
        fall(0.79, 'translate(0, -12px) scale(0.97, 1.04)'),
        [0.84, 'scale(1.08, 0.92)'],
        [0.92, 'none'],
      ],
      face: [
        [0.04, 'none'],
        [0.14, 'translate(5px, -6px)'],
        [0.4, 'translate(5px, -6px)'],
        [0.5, 'translate(-5px, -6px)'],
        [0.72, 'translate(-5px, -6px)'],
        [0.8, 'none'],
      ],
      eyes: blinkAt(0.3, 0.46, 0.64),
      mouth: [
        [0.06, 'none'],
        [0.14, 'translate(2px, 0) scale(0.7, 0.6)'],
        [0.74, 'translate(-2px, 0) scale(0.7, 0.6)'],
        [0.8, 'scale(1.3, 1.8)'],
        [0.92, 'scale(1.3, 1.8)'],
        [1, 'none'],
      ],
      'left-arm': [
        [0.02, 'none'],
        [0.12, 'translate(17px, 6px) rotate(-122deg) scale(1.15)'],
        [0.74, 'translate(17px, 6px) rotate(-122deg) scale(1.15)'],
        [0.82, raised(-1, 60)],
        [0.94, 'none'],
      ],
      'right-arm': [
        [0.02, 'none'],
        [0.14, 'translate(-17px, 8px) rotate(122deg) scale(1.15)'],
        [0.74, 'translate(-17px, 8px) rotate(122deg) scale(1.15)'],
        [0.82, raised(1, 60)],
        [0.94, 'none'],
      ],
      thoughts: [
        [0.14, 'scale(0.3)', 0],
        [0.26, 'scale(1)', 0.95],
        [0.5, 'scale(0.94)', 0.95],
        [0.7, 'scale(1)', 0.95],
        [0.76, 'scale(1.1)', 0],
      ],
      glow: [
        [0.74, 'none', 0.5],
        [0.82, 'scale(1.9)', 1],
        [0.96, 'none', 0.5],
      ],
    },
  },
  DOUBLE_NOD: {
    duration: 1300,
    parts: {
      figure: [
        [0, 'none'],
        [0.16, 'translate(0, 0) scale(1.03, 0.95)'],
        [0.34, 'none'],
        [0.5, 'translate(0, 0) scale(1.03, 0.95)'],
        [0.7, 'none'],
      ],
      face: [
        [0, 'none'],
        [0.16, 'translate(0, 9px)'],
        [0.34, 'translate(0, -3px)'],
        [0.5, 'translate(0, 9px)'],
        [0.7, 'none'],
      ],
      antenna: [
        [0, 'none'],
        [0.2, 'rotate(14deg)'],
        [0.38, 'rotate(-8deg)'],
        [0.54, 'rotate(14deg)'],
        [0.72, 'rotate(-5deg)'],
        [0.86, 'none'],
      ],
      mouth: [
        [0.1, 'none'],
        [0.2, 'scale(1.25, 1.4)'],
        [0.8, 'scale(1.25, 1.4)'],
        [0.95, 'none'],
      ],
      eyes: blinkAt(0.8),
    },
  },
  PROBE_ACTIVE_LEFT: returnFrom(-1),
  PROBE_ACTIVE_RIGHT: returnFrom(1),
  PROBE_LEFT_01_LOGO_ANIMATION: leaveEdge(-1),
  PROBE_RIGHT_01_LOGO_ANIMATION: leaveEdge(1),
} satisfies Record<string, FigureAnimation>

export type FigureAnimationName = keyof typeof AnimationList

const softly = 'ease-in-out'

/** For `Element.animate`. The first and the last step are held to the animation's start and end. */
export const keyframesOf = (steps: Step[]): Keyframe[] => {
  const held = [...steps]
  const first = steps[0]!
  const last = steps.at(-1)!
  if (first[0] > 0) held.unshift([0, first[1], first[2]])
  if (last[0] < 1) held.push([1, last[1], last[2]])
  return held.map(([offset, transform, opacity, easing = softly]) => ({
    offset,
    transform,
    easing,
    ...(opacity !== undefined && { opacity }),
  }))
}
