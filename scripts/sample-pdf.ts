/** A physics lecture to teach from: `npm start` writes it, and journeys and the bench use it. */
import { box, rgb, text, writePdf, type PdfPage } from './pdf-writer'

/**
 * Builds each page as a string of PDF drawing operators and hands the list to the writer. The
 * first page is the title, and the others take their topic, bullets and curve from the page's
 * index alone. What is drawn later covers what came before, so backgrounds come first. Coordinates
 * start at the bottom left of a 960 by 540 page.
 */
const [navy, blue, orange, ink, grey] = ['#12355b', '#3f7fe8', '#f08c2e', '#26303c', '#8a94a0']

interface Topic {
  title: string
  points: string[]
  /** From -1 to 1, for a time from 0 to 1 and a parameter from 1 to 4. */
  curve: (time: number, parameter: number) => number
}

const wave = (turns: number) => Math.cos(2 * Math.PI * turns)

const topics: Topic[] = [
  {
    title: '简谐运动',
    points: ['回复力与位移成正比', '方向总是指向平衡位置', 'F = -kx', '位移随时间按余弦变化'],
    curve: (t, n) => wave(n * t),
  },
  {
    title: '振幅与相位',
    points: ['振幅是最大的位移', '相位决定振动的状态', '初相位由初始条件确定', '相位差比较两个振动'],
    // The parameter changes both: at 1 a quarter of the height, shifted by an eighth of a turn, at
    // 4 the full height, shifted by half a turn.
    curve: (t, n) => (n / 4) * wave(2 * t + n / 8),
  },
  {
    title: '振动的能量',
    points: ['动能与势能相互转化', '总机械能保持不变', '能量与振幅的平方成正比', '平衡位置处动能最大'],
    curve: (t, n) => wave((n * t) / 2) ** 2,
  },
  {
    title: '阻尼振动',
    points: ['阻力使能量不断耗散', '振幅按指数规律衰减', '阻尼越大，衰减越快', '临界阻尼最快回到平衡'],
    curve: (t, n) => Math.exp(-n * t) * wave(5 * t),
  },
  {
    title: '受迫振动与共振',
    points: [
      '周期性外力补充能量',
      '稳定后频率等于驱动频率',
      '接近固有频率时振幅最大',
      '桥梁设计必须避开共振',
    ],
    // The peak of 1 is at time 0.5 for each parameter, which only widens it: at time 0 the value
    // is about 0.05 for 1 and 0.2 for 4.
    curve: (t, n) => 1 / Math.hypot(1, (40 * (t - 0.5)) / n),
  },
  {
    title: '振动的合成',
    points: ['同频率的合成仍是简谐运动', '频率相近时出现拍', '拍频等于两频率之差', '调音师利用拍来校准音高'],
    curve: (t, n) => (wave(10 * t) + wave((10 + n) * t)) / 2,
  },
]

function graph(curve: Topic['curve'], parameter: number): string {
  const points = Array.from({ length: 241 }, (_, n) => {
    // Curve values from -1 to 1 become heights from 110 to 370, around the time axis at 240. The
    // 241 points span x from 520 to 880.
    const y = 240 + 130 * curve(n / 240, parameter)
    return `${520 + n * 1.5} ${y.toFixed(1)} ${n ? 'l' : 'm'}`
  })
  const axes = box(520, 90, 1, 300, grey) + box(520, 240, 370, 1, grey) + text(884, 220, 16, grey, 't')
  return `${box(490, 70, 420, 340, '#f3f7fc')}${axes}${rgb(blue)} RG 2.5 w 1 j ${points.join(' ')} S\n`
}

const titlePage = (): string =>
  box(0, 0, 960, 540, navy) +
  box(96, 246, 120, 5, orange) +
  text(96, 284, 64, '#ffffff', '第五章  机械振动') +
  text(96, 190, 26, '#b9cdea', '大学物理  |  云岭大学')

/** Each topic takes four pages, which add one point each. */
function topicPage(index: number, total: number): string {
  // Index 5 gives step 1 of the second topic: two bullets, the second in orange, the curve for
  // parameter 2, and page number 7, as the title page is 1.
  const step = index % 4
  const { title, points, curve } = topics[Math.floor(index / 4) % topics.length]!
  const bullets = points.slice(0, step + 1).map((point, n) => {
    const y = 360 - 72 * n
    return box(64, y + 5, 9, 9, n === step ? orange : grey) + text(90, y, 27, ink, point)
  })
  return [
    box(0, 448, 960, 92, navy),
    text(60, 480, 38, '#ffffff', title),
    ...bullets,
    graph(curve, step + 1),
    text(60, 28, 14, grey, '第五章  机械振动'),
    text(860, 28, 14, grey, `${index + 2} / ${total}`),
  ].join('')
}

export function samplePdf(total = 25): Buffer {
  // The 25 pages of the default are the title and four for each of the six topics. With more, the
  // topics start over.
  const pages: PdfPage[] = Array.from({ length: total }, (_, index) => ({
    content: index === 0 ? titlePage() : topicPage(index - 1, total),
  }))
  return writePdf(pages)
}
