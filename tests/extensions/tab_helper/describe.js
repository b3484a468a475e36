export const describe = ({ active, url, title }) => [active, new URL(url).pathname, title]
