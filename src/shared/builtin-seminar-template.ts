/*
 * Assembles a nine-slide template as plain data when the module loads. Each layout is an array of
 * shapes made by the imported helpers, with boxes given as left, top, width and height on a 1920
 * by 1080 canvas. `layouts` pairs the arrays with titles, and the exported template turns each
 * entry's position into its index, id and preview.
 */
import { deployment } from './deployment'
import {
  divider,
  guestGroup,
  logo,
  paragraph,
  shareFrame,
  slideTitle,
  text,
  userFrame,
} from './director-layout-parts'
import type { DirectorShape, DirectorTemplate } from './records/director'

const { files, layouts: layoutHost } = deployment.directorPictureHosts

/**
 * The previews follow the order of `layouts`: four named files, then 4.png to 8.png for the fifth
 * to ninth slides. The first also serves as the template's cover.
 */
export const seminarPictures = {
  logo: `${files}/o_1g5q01llh1qh613rp45v1o4m1tgh9.png`,
  backdrop: `${files}/o_1g14u2vnn4iv1m471qnaeopcdl9.png`,
  previews: [
    `${files}/o_1g5l20qal183v1osm1u15chuno59.png`,
    `${files}/o_1g5l2a2q1iqa1n9ude1rke14upj.png`,
    `${files}/o_1g5l23ptt5e71plggffovktqq9.png`,
    `${files}/o_1g5l25dct1lfcqgq1i2f1r1q1d66e.png`,
    ...[4, 5, 6, 7, 8].map(number => `${layoutHost}/livecaster/2/${number}.png`),
  ],
}

/**
 * The default is evaluated on each call, so `slideTitle` runs anew for each layout that passes no
 * title.
 */
const heading = (title = slideTitle()) => [logo(seminarPictures.logo), title, divider()]
const centred = (content: string) => paragraph('center', 'font-size: 36px;', content)

/**
 * The three lower boxes share the canvas's centre: 614 + 692 / 2 and 500 + 920 / 2 are both 960.
 * Changing a width means moving the left edge by half the difference.
 */
const titlePage = [
  logo(seminarPictures.logo),
  text(
    'title01',
    [344, 280, 1245, 260],
    '<p style="text-align: center;"><span style="font-size: 90px; font-weight: bold;">请输入研讨会标题</span></p>',
    { lineHeight: 1.4, rotate: 0 },
  ),
  text('hosts01', [614, 613, 692, 60], centred('主办单位：请输入主办单位名称')),
  text('hosts02', [500, 668, 920, 60], centred('承办单位：承办单位名称  协办单位：协办单位名称')),
  text('date01', [614, 723, 692, 60], centred('2022年3月18日')),
]

const greyLine = { size: 28, lineHeight: 1.1, defaultColor: '#D8D8D8' }
/**
 * The panel ends at 60 + 444 = 504, and the shared picture starts 40 further on and ends at 1860,
 * which leaves 60 on both sides.
 */
const oneSharer = [
  ...heading(),
  shareFrame([544, 206, 1316, 740]),
  ...guestGroup(1, {
    panel: [60, 206, 444, 737],
    name: [100, 270, 364, 54],
    university: [100, 338, 135, 40],
    professional: [230, 338, 120, 40],
    introduction: [100, 418, 364, 272],
    looks: { name: { size: 44, lineHeight: 1.1 }, university: greyLine, professional: greyLine },
  }),
]

/**
 * The camera frame ends at 466 and the panel starts at 495. The panel's bottom, 959, lines up with
 * that of the shared picture, 960.
 */
const sharerOnCamera = [
  ...heading(),
  shareFrame([544, 220, 1316, 740], 10),
  ...guestGroup(1, {
    frame: [60, 220, 438, 246],
    panel: [60, 495, 438, 464],
    name: [100, 555, 364, 54],
    university: [100, 611, 100, 36],
    professional: [190, 611, 100, 36],
    introduction: [100, 665, 358, 270],
  }),
]

/**
 * The height repeats that of the introduction boxes below, 136, so that flex centring works over
 * the whole box. Change them together.
 */
const middled = { style: ' height: 136px; display: flex; align-items: center;' }
/**
 * Two columns of 880 with a gap of 40: 60 to 940 and 980 to 1860. They are written out separately
 * because the offsets inside the panels differ, for example 305 and 294 for the introduction.
 */
const twoLandscape = [
  ...heading(),
  ...guestGroup(1, {
    frame: [60, 220, 880, 495],
    panel: [60, 755, 880, 204],
    name: [102, 809, 220, 56],
    university: [102, 857, 220, 36],
    professional: [102, 885, 220, 36],
    introduction: [365, 789, 546, 136],
    looks: { introduction: middled },
  }),
  ...guestGroup(2, {
    frame: [980, 220, 880, 495],
    panel: [980, 755, 880, 204],
    name: [1020, 809, 220, 56],
    university: [1020, 857, 220, 36],
    professional: [1020, 885, 220, 36],
    introduction: [1274, 775, 546, 136],
    looks: { university: { lineHeight: 0 }, professional: { lineHeight: 0 }, introduction: middled },
  }),
]

/**
 * Columns step by 612, a width of 572 plus a gap of 40. `professionalLeft` is an absolute
 * position, not an offset from `left`, so both must move together.
 */
const threeLandscape = [
  ...heading(slideTitle({})),
  ...[
    { left: 62, universityWidth: 110, professionalLeft: 192, professionalWidth: 100 },
    { left: 674, universityWidth: 110, professionalLeft: 810, professionalWidth: 147 },
    { left: 1286, universityWidth: 120, professionalLeft: 1420, professionalWidth: 120 },
  ].flatMap(({ left, universityWidth, professionalLeft, professionalWidth }, position) =>
    guestGroup(position + 1, {
      frame: [left, 220, 572, 322],
      panel: [left, 582, 572, 332],
      name: [left + 40, 646, 131, 54],
      university: [left + 40, 694, universityWidth, 36],
      professional: [professionalLeft, 694, professionalWidth, 36],
      introduction: [left + 40, 738, 502, 102],
    }),
  ),
]

/**
 * Numbered row by row, with frames only and no captions.
 */
const fourLandscape = [
  ...heading(),
  userFrame(1, [310, 220, 630, 354]),
  userFrame(2, [980, 220, 630, 354]),
  userFrame(3, [310, 615, 630, 354]),
  userFrame(4, [980, 615, 630, 354]),
]

/**
 * The margins match: 338 on the left, and 1920 - (1150 + 432) = 338 on the right. The second guest
 * gives no `frameFill`, so undefined is passed on.
 */
const twoPortrait = [
  ...heading(),
  ...[
    { left: 338, frameFill: '#172143', professionalLeft: 460 },
    { left: 1150, professionalLeft: 1277 },
  ].flatMap(({ left, frameFill, professionalLeft }, position) =>
    guestGroup(position + 1, {
      frame: [left, 250, 432, 576],
      frameFill,
      panel: [left, 850, 350, 120],
      isTransparent: true,
      name: [left, 856, 131, 54],
      university: [left, 908, 120, 36],
      professional: [professionalLeft, 908, 200, 36],
    }),
  ),
]

/**
 * Entries list only what departs from the defaults. The first panel spans 826 to 966, the others
 * 850 to 970. What remains after destructuring lands in `caption`, where a missing
 * `professionalWidth` becomes 120.
 */
const threePortrait = [
  ...heading(),
  ...[
    { left: 192, frameFill: '#172143', panelTop: 826, panelHeight: 140, professionalLeft: 300 },
    { left: 744, frameFill: '#172143', professionalLeft: 860, professionalWidth: 100 },
    { left: 1296, professionalLeft: 1410 },
  ].flatMap(({ left, frameFill, panelTop = 850, panelHeight = 120, ...caption }, position) =>
    guestGroup(position + 1, {
      frame: [left, 220, 432, 576],
      frameFill,
      panel: [left, panelTop, 350, panelHeight],
      isTransparent: true,
      name: [left, 826, 131, 54],
      university: [left, 870, 110, 36],
      professional: [caption.professionalLeft, 870, caption.professionalWidth ?? 120, 36],
    }),
  ),
]

/**
 * The order matters: the first entry gets index 1, id 1001 and the first preview, the ninth gets
 * 9, 1009 and the last. Inserting a layout in the middle shifts the ids of those behind it and
 * needs a preview at the same position.
 */
const layouts: [title: string, shapes: DirectorShape[]][] = [
  ['标题页', titlePage],
  ['全屏', [shareFrame([71, 40, 1780, 1000])]],
  ['个人分享', oneSharer],
  ['出镜分享', sharerOnCamera],
  ['两人横屏', twoLandscape],
  ['三人横屏', threeLandscape],
  ['四人横屏', fourLandscape],
  ['两人竖屏', twoPortrait],
  ['三人竖屏 ', threePortrait],
]

/** Its slides stand in for those of a scheme that has none. Copy them before changing them. */
export const builtinSeminarTemplate: DirectorTemplate = {
  templateId: 2,
  title: '深色研讨会模板',
  introduction: '包含多种单人/多人的视频布局，支持单人分享或多人沟通，适用于开展线上主题研讨会。',
  width: 1920,
  height: 1080,
  cover: seminarPictures.previews[0],
  slides: layouts.map(([title, shapes], position) => ({
    index: position + 1,
    title,
    slideTemplateId: 1001 + position,
    preview: seminarPictures.previews[position],
    background: { type: 'image', image: seminarPictures.backdrop },
    shapes,
  })),
}
