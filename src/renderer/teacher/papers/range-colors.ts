const colors = ['#0670A6', '#34BACF', '#E52C65', '#FF9051', '#FFF35F']

/** The colour of a score range by its position, the same in the ring, the legend and the bars. */
export const rangeColor = (position: number): string => colors[position] ?? '#9B9B9B'
