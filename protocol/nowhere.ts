/** No site has such a name, but a proxy wants its password before it finds that out. */
export const nowhere = 'https://nowhere.invalid/'
