interface ProviderSymbolProps {
  readonly providerKey: string
  readonly size: number
}

const petal = 'M12 12.3C9 9.3 9.3 4.7 12 2.2C14.7 4.7 15 9.3 12 12.3Z'

/** Each in one colour, that of the text beside it. */
export function ProviderSymbol({ providerKey, size }: ProviderSymbolProps) {
  return (
    <svg aria-hidden width={size} height={size} viewBox="0 0 24 24" fill="currentColor">
      {symbolOf(providerKey)}
    </svg>
  )
}

function symbolOf(providerKey: string) {
  switch (providerKey) {
    case 'apple':
      return (
        <path d="M12 7.4C10.5 6.3 8.8 6 7.3 6.6C4.9 7.6 3.9 10.3 4.4 13.2C5 16.8 7.2 20.9 9.7 21.3C10.6 21.4 11.3 20.9 12 20.9C12.7 20.9 13.4 21.4 14.3 21.3C16.8 20.9 19 16.8 19.6 13.2C20.1 10.3 19.1 7.6 16.7 6.6C15.2 6 13.5 6.3 12 7.4ZM12.2 5.7C12.1 3.4 13.7 1.8 16.1 1.7C16.2 4 14.6 5.7 12.2 5.7Z" />
      )
    case 'wechat':
      return (
        <>
          <path
            fillOpacity="0.6"
            d="M9.2 3.5C5.2 3.5 2 6.2 2 9.6C2 11.5 3 13.1 4.6 14.2L4 16.6L6.7 15.2C7.5 15.5 8.3 15.6 9.2 15.6C13.2 15.6 16.4 12.9 16.4 9.6C16.4 6.2 13.2 3.5 9.2 3.5Z"
          />
          <path d="M15.7 10C12.2 10 9.4 12.3 9.4 15.1C9.4 18 12.2 20.3 15.7 20.3C16.4 20.3 17.1 20.2 17.7 20L20 21.2L19.5 19.2C21.1 18.3 22 16.8 22 15.1C22 12.3 19.2 10 15.7 10Z" />
        </>
      )
    default:
      return [0, 60, 120, 180, 240, 300].map((angle) => (
        <path key={angle} d={petal} transform={`rotate(${angle} 12 12)`} />
      ))
  }
}
