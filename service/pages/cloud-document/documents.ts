export interface CloudSlide {
  id: string
  title: string
  lines: string[]
  /** Each line appears with a click of its own. */
  builds?: boolean
  /** Makes it a problem whose options are the lines. */
  problem?: { type: 'MultipleChoice' | 'Polling' | 'ShortAnswer'; correct?: string; remark?: string }
  /** The "lumo://" address of a video. */
  video?: string
}

export interface CloudFile {
  name: string
  /** Only a presentation has them. */
  slides?: CloudSlide[]
}

let lastId = 255
export const newSlide = (
  title: string,
  lines: string[] = [],
  rest: Partial<CloudSlide> = {},
): CloudSlide => ({
  id: String(++lastId),
  title,
  lines,
  ...rest,
})

export const files: CloudFile[] = [
  {
    name: '光的干涉.pptx',
    slides: [
      newSlide('光的干涉', ['大学物理 · 波动光学']),
      newSlide('相干条件', ['频率相同', '振动方向相同', '相位差恒定'], { builds: true }),
      newSlide('杨氏双缝实验', ['明纹：d sin θ = kλ', '暗纹：d sin θ = (k + ½)λ', '条纹间距：Δx = Dλ / d']),
      newSlide('增大双缝间距，条纹间距将如何变化？', ['变大', '变小', '不变'], {
        problem: { type: 'MultipleChoice', correct: 'B', remark: '由 Δx = Dλ / d，d 增大时 Δx 减小。' },
      }),
      newSlide('举出一个生活中的干涉现象', [], { problem: { type: 'ShortAnswer' } }),
      newSlide('小结', ['干涉是波的叠加', '光程差决定明暗']),
    ],
  },
  {
    name: '期末复习.pptx',
    slides: [
      newSlide('最想复习哪一部分？', ['力学', '热学', '光学'], { problem: { type: 'Polling' } }),
      newSlide('演示视频', [], { video: 'lumo://ovvideo/id/1001' }),
      ...Array.from({ length: 34 }, (_, n) =>
        newSlide(`复习要点 ${n + 1}`, ['概念与定律', '典型例题', '常见错误']),
      ),
    ],
  },
  { name: '平时成绩.xlsx' },
]
