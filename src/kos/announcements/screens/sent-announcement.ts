import { type NavigateOptions, useLocation, useNavigate } from 'react-router'

/** Opens what was just sent, whose page then says so. */
export function useShowSent() {
  const navigate = useNavigate()
  return (id: string, options?: NavigateOptions) =>
    navigate(`/pengumuman/${id}`, { ...options, state: { justSent: true } })
}

export const useJustSent = () =>
  ((useLocation().state ?? {}) as { justSent?: boolean }).justSent === true
